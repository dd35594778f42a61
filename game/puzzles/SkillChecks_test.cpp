// Both puzzles about timing. With EGGSHIFT_PICTURES=FOLDER, pictures are saved there.
#include "engine/ui/layout/RectTransform.h"
#include "game/puzzles/CircleSkillCheckApp.h"
#include "game/puzzles/SkillCheckApp.h"
#include "game/puzzles/testing/PuzzleDesk.h"

#include <doctest/doctest.h>

namespace {
// Presses as soon as the time is right, up to this many times; a slow hand misses now and then.
template <class App>
void Play(PuzzleDesk& desk, int presses, bool byKey = false) {
    App& app = desk.App<App>(desk.player);
    for (int frame = 0; frame < 6000 && presses > 0 && !app.IsCompleted(); ++frame) {
        if (!desk.player.Do([&] { return app.IsOnTarget(); })) {
            desk.crew.Frame();
            continue;
        }
        byKey ? desk.player.Tap(Key::Space) : desk.player.Click();
        desk.crew.Run(0.05);
        --presses;
    }
    desk.crew.Run(0.7);
}
}

TEST_CASE("a line is stopped in the zone, bar by bar") {
    PuzzleDesk desk;
    desk.Open("SkillCheck", 3);
    desk.player.Do([&] { // all eight are visible on the board
        const auto& first = *desk.Find(desk.player, "Bar 0")->Get<RectTransform>();
        const auto& last = *desk.Find(desk.player, "Bar 7")->Get<RectTransform>();
        float height = first.Size().y + first.transform.LocalPosition().y - last.transform.LocalPosition().y;
        CHECK(height <= first.Parent()->Size().y + 0.1f);
    });
    desk.player.Click(); // wherever the line is
    Play<SkillCheckApp>(desk, 4);
    TakePicture(desk.crew, desk.player, "bars-3");
    Play<SkillCheckApp>(desk, 100);
    CHECK(desk.IsSolved());
    CHECK(desk.Looks(desk.watcher) == desk.Looks(desk.player));
    TakePicture(desk.crew, desk.player, "bars-solved");

    desk.Open("SkillCheck", 1);
    TakePicture(desk.crew, desk.player, "bars-1");
    Play<SkillCheckApp>(desk, 20);
    CHECK(desk.IsSolved());
}

TEST_CASE("a needle is stopped in the arc, again and again") {
    PuzzleDesk desk;
    desk.Open("CircleSkillCheck", 3);
    Play<CircleSkillCheckApp>(desk, 4);
    TakePicture(desk.crew, desk.player, "dial-3");
    Play<CircleSkillCheckApp>(desk, 150, true);
    CHECK(desk.IsSolved());
    desk.Open("CircleSkillCheck", 1);
    TakePicture(desk.crew, desk.player, "dial-1");
    Play<CircleSkillCheckApp>(desk, 20);
    CHECK(desk.IsSolved());
}
