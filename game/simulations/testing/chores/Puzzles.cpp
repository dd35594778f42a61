// Workers solve puzzles of hand and eye; in puzzles for the head, they press things at random, and are lucky now and
// then.
#include "game/simulations/testing/chores/Skills.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/controls/Button.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/computer/ComputerStation.h"
#include "game/puzzles/CircleSkillCheckApp.h"
#include "game/puzzles/FrequencyMatchingApp.h"
#include "game/puzzles/MemoryGameApp.h"
#include "game/puzzles/PressureBalancingApp.h"
#include "game/puzzles/SimonSaysApp.h"
#include "game/puzzles/SkillCheckApp.h"
#include "game/simulations/testing/Worker.h"

namespace {

struct Game {
    Worker& me;
    Ref<PuzzleApp> puzzle;
    double end;

    bool GoesOn() const { return puzzle && !puzzle->IsCompleted() && me.Computer() && Time::Now() < end; }
    RectTransform* Part(const std::string& element, const char* part) const {
        RectTransform* whole = me.Find(element);
        const Transform* found = whole ? whole->transform.FindChild(part) : nullptr;
        return found && found->gameObject.IsActive() ? found->gameObject.Get<RectTransform>() : nullptr;
    }
};

Routine PressButtons(Game& game) {
    while (game.GoesOn()) {
        std::vector<Button*> buttons = game.puzzle->gameObject.GetAllInChildren<Button>();
        std::erase_if(buttons, [](Button* each) { return each->gameObject.name == "Cancel"; });
        if (buttons.empty()) break;
        co_await game.me.ClickOn(buttons[size_t(game.me.random.Int(0, int(buttons.size())))]->rect);
    }
}

template <class App>
Routine StopInTime(Game& game) {
    while (game.GoesOn()) {
        if (dynamic_cast<App&>(*game.puzzle).IsOnTarget()) co_await game.me.Click();
        co_await NextFrame{};
    }
}

Routine MatchWaves(Game& game) {
    using App = FrequencyMatchingApp;
    SineWave target = game.me.Find("Target")->gameObject.Get<SineWaveVisualizer>()->Wave();
    const char* rows[] = {"Phase", "Amplitude", "Frequency"};
    for (int axis = 0; axis < App::Axes; ++axis) {
        float share = (target[axis] - App::Ranges[axis].x) / (App::Ranges[axis].y - App::Ranges[axis].x);
        if (RectTransform* track = game.Part(rows[axis], "Slider/Track"))
            co_await game.me.ClickOn(track, {share, 0.5f});
    }
}

Routine BalancePressure(Game& game) {
    for (int turn = 0; game.GoesOn(); ++turn) {
        std::string tube = "Tube " + std::to_string(turn);
        const RectTransform* zone = game.Part(tube, "Slider/Track/Zone");
        if (!zone) turn = -1; // all of them have had their turn
        if (zone)
            co_await game.me.ClickOn(game.Part(tube, "Slider/Track"),
                                     {0.5f, (zone->anchorMin->y + zone->anchorMax->y) / 2});
        co_await NextFrame{};
    }
}

// Watches which tiles light up, and presses them in that order.
Routine RepeatTiles(Game& game) {
    std::vector<Ref<RectTransform>> seen;
    const SimonSaysTileUI* lit = nullptr;
    double since = Time::Now(); // when the last one lit up or went out
    game.end += 20;
    while (game.GoesOn()) {
        const SimonSaysTileUI* before = std::exchange(lit, nullptr);
        for (SimonSaysTileUI* tile : game.puzzle->gameObject.GetAllInChildren<SimonSaysTileUI>())
            if (tile->transform.FindChild("Lit")->gameObject.IsActive()) lit = tile;
        if (lit != before) since = Time::Now();
        if (lit && lit != before) seen.push_back(lit->gameObject.Get<RectTransform>());
        if (!lit && !seen.empty() && Time::Now() - since > 1) {
            for (const Ref<RectTransform>& tile : std::exchange(seen, {})) co_await game.me.ClickOn(tile);
            co_await Seconds{0.6}; // until the last one is dark again
        }
        co_await NextFrame{};
    }
}

// The cards are shown once, and the worker remembers them.
Routine FindPairs(Game& game) {
    std::vector<const Sprite*> pictures;
    co_await Until{[&] {
        pictures.clear();
        for (int i = 0; game.me.Find("Card " + std::to_string(i)); ++i) {
            RectTransform* picture = game.Part("Card " + std::to_string(i), "Front/Picture");
            if (!picture) return !game.GoesOn();
            pictures.push_back(picture->gameObject.Get<UiImage>()->sprite.get());
        }
        return !pictures.empty() || !game.GoesOn();
    }};
    co_await Seconds{3};
    for (size_t card = 0; card < pictures.size() && game.GoesOn(); ++card)
        for (size_t twin = card + 1; twin < pictures.size(); ++twin) {
            if (pictures[card] != pictures[twin]) continue;
            co_await game.me.ClickOn("Card " + std::to_string(card));
            co_await game.me.ClickOn("Card " + std::to_string(twin));
        }
}
}

Routine SolvePuzzle(Worker& me) {
    static const std::map<std::string_view, Routine (*)(Game&)> ways{
        {"SkillCheckApp", StopInTime<SkillCheckApp>},
        {"CircleSkillCheckApp", StopInTime<CircleSkillCheckApp>},
        {"FrequencyMatchingApp", MatchWaves},
        {"PressureBalancingApp", BalancePressure},
        {"SimonSaysApp", RepeatTiles},
        {"MemoryGameApp", FindPairs}};
    Game game{me, {}, Time::Now() + 25};
    co_await Until{[&] {
        game.puzzle = me.Computer() ? me.Computer()->gameObject.GetInChildren<PuzzleApp>() : nullptr;
        return game.puzzle || Time::Now() > game.end - 23;
    }};
    if (!game.puzzle) co_return;
    std::string name = game.puzzle->GetClass().name;
    me.Note("plays " + name);
    co_await Seconds{0.5};
    auto way = ways.find(name);
    co_await (way == ways.end() ? PressButtons : way->second)(game);
    co_await Seconds{1.5};
    if (game.puzzle && !game.puzzle->IsCompleted()) co_await me.ClickOn("Cancel");
}
