// Alone at a cabinet, against its machine.
#include "engine/objects/GameObject.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/arcade/cabinet/ArcadeCabinet.h"
#include "game/arcade/games/ArcadeAimTrainerGame.h"
#include "game/arcade/games/ArcadeButtonMashGame.h"
#include "game/facility/BadgeReader.h"
#include "game/player/Player.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

TEST_CASE("hammering: slow hands lose, quick ones win, and neither game takes forever") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.Run(1);
    auto& game = *host.Do([] { return GameObject::Find<ArcadeButtonMashGame>(); });
    auto& stand = *game.gameObject.Get<ArcadeCabinet>()->leftStation;
    host.Do([&] { stand.Reader()->ServerInsertBadge(*host.Body(), 0); });
    crew.Run(1);
    host.Do([&] { stand.RequestEnter(*host.Body()); });
    crew.Run(1);
    using State = ArcadeGameBase::State;
    for (bool isQuick : {false, true}) {
        CAPTURE(isQuick);
        auto press = [&] { // four or eight times a second
            host.Hold(Key::Space), crew.Run(0.06);
            host.Release(Key::Space), crew.Run(isQuick ? 0.06 : 0.19);
        };
        crew.RunUntil([&] { return game.GetState() == State::Idle; }, 20);
        press(), press();
        crew.RunUntil([&] { return game.GetState() == State::Playing; }, 10);
        for (double began = crew.Now(); crew.Now() < began + 60 && game.GetState() == State::Playing;)
            press();
        CHECK(game.GetState() == State::GameOver);
        CHECK((game.Bar() > 0.5f) == isQuick);
    }
}

// On an ordinary 60 ms line, against the machine: each target that bursts under the player's own crosshair is a point,
// unless the machine got it first.
TEST_CASE("egg toss: every hit that a guest sees is a point") {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.06});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    auto find = [](PlayingMember& member) -> ArcadeAimTrainerGame& {
        return *member.Do([] { return GameObject::Find<ArcadeAimTrainerGame>(); });
    };
    ArcadeAimTrainerGame &game = find(host), &seen = find(guest);
    auto stand = [](ArcadeAimTrainerGame& of) -> ArcadeJoystickStation& {
        return *of.gameObject.Get<ArcadeCabinet>()->rightStation;
    };
    host.Do([&] { stand(game).Reader()->ServerInsertBadge(*host.Body(1), 0); });
    crew.Run(1);
    crew.SitDown(guest, stand(seen));
    auto press = [&] {
        guest.Hold(Key::Space), crew.Run(0.06);
        guest.Release(Key::Space), crew.Run(0.06);
    };
    press(), press();
    using State = ArcadeGameBase::State;
    crew.RunUntil([&] { return seen.GetState() == State::Playing; }, 10);

    // Where they are on the screen, as a player would see them.
    auto places = [&](const std::string& name) {
        return guest.Do([&] {
            std::vector<Vector2> all;
            for (RectTransform* each : seen.gameObject.GetAllInChildren<RectTransform>())
                if (each->gameObject.name == name) all.push_back(each->AnchoredPosition());
            return all;
        });
    };
    // The crosshair waits at the lower edge, below the nearest target, and shoots whatever falls into it.
    int hits = 0, lost = 0;
    float height = 0;
    guest.Hold(Key::S);
    while (seen.GetState() == State::Playing) {
        Vector2 own = places("Right").at(0), way{1e6f, 0};
        for (Vector2 target : places("AimTarget"))
            if (Abs(target.x - own.x) < Abs(way.x)) way = target - own;
        bool isAny = way.x < 1e6f, falls = way.y < std::exchange(height, way.y);
        guest.Hold(Key::D, isAny && way.x > 8), guest.Hold(Key::A, isAny && way.x < -8);
        crew.Frame();
        if (!falls || way.y < 13 || way.Length() > 20) continue; // well inside, and not about to fall out
        size_t before = seen.TargetCount();
        int points = seen.Score(false), machines = seen.Score(true);
        guest.Hold(Key::Space), crew.Frame();
        bool isHit = seen.TargetCount() < before;
        guest.Release(Key::Space), crew.Run(0.4);
        hits += isHit;
        lost += isHit && seen.Score(false) == points && seen.Score(true) == machines;
    }
    INFO(lost, " of ", hits, " hits were none");
    CHECK(hits > 1);
    CHECK(lost == 0);
}
