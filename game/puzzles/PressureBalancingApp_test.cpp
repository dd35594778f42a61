// With EGGSHIFT_PICTURES=FOLDER, pictures are saved there.
#include "game/puzzles/PressureBalancingApp.h"

#include "engine/math/Random.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/puzzles/testing/PuzzleDesk.h"

#include <cmath>
#include <doctest/doctest.h>

// What a patient player does: move each slider to the middle of its zone, over and over.
static int TurnsUntilSolved(const PressureRules& rules, PressureRules::Places places) {
    int turns = 0;
    for (; !rules.AllInZone(places) && turns < 200; ++turns) {
        size_t slider = size_t(turns) % places.size();
        rules.Drag(places, slider, rules.targetCenters[slider]);
    }
    return turns;
}

TEST_CASE("all floats can be brought into their bands, and none starts there") {
    Random random(1);
    int parked = 0;
    for (PressureRules::Difficulty difficulty :
         {PressureRules::Difficulty{3, 3, 0.2f, 0.2f}, {4, 4, 0.16f, 0.28f}, {5, 5, 0.13f, 0.35f}})
        for (int deal = 0; deal < 2000; ++deal) {
            PressureRules rules;
            PressureRules::Places start = rules.Deal(random, difficulty);
            REQUIRE_FALSE(rules.AllInZone(start));
            for (size_t i = 0; i < start.size(); ++i) parked += rules.InZone(start, i);
            REQUIRE(TurnsUntilSolved(rules, start) < 60);
        }
    CHECK(parked < 20);
}

TEST_CASE("floats are dragged into their bands by mouse" * doctest::test_suite("games")) {
    PuzzleDesk desk;
    for (int difficulty : {1, 2, 3}) {
        desk.Open("PressureBalancing", difficulty);
        int count = difficulty + 2;
        if (difficulty == 3) TakePicture(desk.crew, desk.player, "pressure");
        desk.player.Do([&] {
            auto& app = desk.App<PressureBalancingApp>(desk.player);
            app.Send<&PressureBalancingApp::CmdSetState>(std::vector<float>(size_t(count), NAN), true);
            app.Send<&PressureBalancingApp::CmdSetState>(std::vector<float>(), true);
        });
        for (int turn = 0; !desk.IsSolved() && turn < 60; ++turn) {
            std::string track = "Tube " + std::to_string(turn % count) + "/Slider/Track";
            GameObject* zone = desk.Find(desk.player, "Tube " + std::to_string(turn % count));
            float middle = desk.player.Do([&] {
                auto* rect = zone->transform.FindChild("Slider/Track/Zone")->gameObject.Get<RectTransform>();
                return (rect->anchorMin->y + rect->anchorMax->y) / 2;
            });
            desk.Click(track, {0.5f, middle});
            CHECK(desk.Looks(desk.watcher) == desk.Looks(desk.player));
        }
        CHECK(desk.IsSolved());
        desk.crew.Run(0.5);
        CHECK(desk.Looks(desk.watcher) == desk.Looks(desk.player));
    }
}
