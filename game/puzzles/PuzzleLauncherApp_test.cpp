#include "game/puzzles/PuzzleLauncherApp.h"

#include "engine/ui/canvas/UiText.h"
#include "game/puzzles/testing/PuzzleDesk.h"

#include <doctest/doctest.h>

TEST_CASE("puzzles are picked from a list, one at a time, as hard as the player likes" *
          doctest::test_suite("puzzles")) {
    PuzzleDesk desk;
    desk.Open("Launcher");
    auto running = [&](PlayingMember& member) { return desk.desk.On<PuzzleApp>(member); };
    auto spawn = [&](int index, int difficulty) {
        desk.player.Do([&] {
            desk.desk.On<PuzzleLauncherApp>(desk.player)
                ->Send<&PuzzleLauncherApp::CmdSpawnPuzzle>(index, difficulty);
        });
        desk.crew.Run(1);
    };
    desk.Click("Difficulty/Track", {0.9f, 0.5f});
    TakePicture(desk.crew, desk.player, "launcher");
    desk.Click("Puzzle_Name_LightsOut");
    desk.crew.Run(1);
    REQUIRE(running(desk.player));
    CHECK(running(desk.watcher)->Difficulty() == 3);
    PuzzleApp* first = running(desk.watcher);
    spawn(2, 1);
    CHECK(running(desk.watcher) == first);
    desk.Click("Cancel");
    desk.crew.Run(1);
    CHECK_FALSE(running(desk.player));
    CHECK(desk.player.Do([&] {
        const Transform& launcher = desk.desk.On<PuzzleLauncherApp>(desk.player)->transform;
        return *launcher.FindChild("Body/Status")->gameObject.Get<UiText>()->text;
    }) == "Pick a puzzle");

    for (int index : {-1, 99}) spawn(index, 1);
    CHECK_FALSE(running(desk.player));
    spawn(2, 7);
    REQUIRE(running(desk.watcher));
    CHECK(running(desk.watcher)->Difficulty() == 3);
    desk.watcher.Do([&] { running(desk.watcher)->Complete(1); });
    desk.crew.Run(1.5);
    CHECK(running(desk.player));
    desk.crew.Run(1.5);
    CHECK_FALSE(running(desk.player));
}
