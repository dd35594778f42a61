#include "game/puzzles/testing/PuzzleDesk.h"

#include "engine/math/Random.h"
#include "engine/objects/Peer.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"

#include <cmath>

PuzzleDesk::PuzzleDesk() : player(crew.Join({.delay = 0.08})) {
    crew.RunUntil([&] { return player.InWorld(); }, 30);
    desk.SignIn(player);
    desk.SitDown(player);
}

void PuzzleDesk::Open(const std::string& puzzle, int difficulty) {
    watcher.Do([&] {
        ComputerStation& station = desk.Station(watcher);
        station.CloseApp(desk.On<ComputerApp>(watcher));
    });
    crew.Run(1);
    watcher.Do([] { Dice() = Random(1); }); // always the same puzzle
    desk.Open<ComputerApp>(("Prefabs/Puzzles/" + puzzle).c_str(), difficulty);
}

GameObject* PuzzleDesk::Find(PlayingMember& member, const std::string& element) {
    return member.Do([&]() -> GameObject* {
        for (RectTransform* each : App<PuzzleApp>(member).gameObject.GetAllInChildren<RectTransform>())
            if (each->gameObject.name == element) return &each->gameObject;
        return nullptr;
    });
}

std::string PuzzleDesk::Looks(PlayingMember& member) {
    return member.Do([&] {
        std::string looks;
        for (RectTransform* each : App<PuzzleApp>(member).gameObject.GetAllInChildren<RectTransform>()) {
            auto add = [&](auto... numbers) { ((looks += ' ' + std::to_string(std::lround(numbers))), ...); };
            auto addColor = [&](Color color) {
                add(color.r * 255, color.g * 255, color.b * 255, color.a * 255);
            };
            looks += each->gameObject.name;
            add(each->AnchoredPosition().x, each->AnchoredPosition().y, each->Size().x, each->Size().y);
            if (auto* image = each->gameObject.Get<UiImage>()) {
                if (image->sprite) looks += ' ' + image->sprite->name;
                addColor(image->color);
                add(image->fillAmount * 100);
            }
            if (auto* text = each->gameObject.Get<UiText>()) looks += " \"" + *text->text + '"';
            if (auto* group = each->gameObject.Get<CanvasGroup>()) add(group->alpha * 100);
            looks += '\n';
        }
        return looks;
    });
}
