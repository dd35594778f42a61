// With EGGSHIFT_PICTURES=FOLDER, pictures are saved there.
#include "game/puzzles/FrequencyMatchingApp.h"

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/math/Random.h"
#include "game/facility/BadgeReader.h"
#include "game/puzzles/testing/PuzzleDesk.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <doctest/doctest.h>

using App = FrequencyMatchingApp;

TEST_CASE("no wave starts on its target, and every target can be reached") {
    Random random(1);
    for (int axes = 1; axes <= App::Axes; ++axes)
        for (int deal = 0; deal < 3000; ++deal) {
            SineWave target = App::DealTarget(random), start = App::DealStart(random, target, axes);
            REQUIRE(SineWave::Gap(start, target) > App::MatchTolerance);
            for (int axis = 0; axis < App::Axes; ++axis) {
                REQUIRE(start[axis] >= App::Ranges[axis].x);
                REQUIRE(start[axis] <= App::Ranges[axis].y);
                if (axis >= axes) REQUIRE(start[axis] == target[axis]);
            }
        }
}

TEST_CASE("waves are matched by mouse, and only then count as solved" * doctest::test_suite("games")) {
    PuzzleDesk desk;
    const char* rows[] = {"Phase", "Amplitude", "Frequency"};
    for (int difficulty : {1, 2, 3}) {
        desk.Open("FrequencyMatching", difficulty);
        for (int axis = 0; axis < App::Axes; ++axis)
            CHECK((desk.Find(desk.player, rows[axis]) != nullptr) == (axis < difficulty));

        // A mere claim isn't enough, nor is something that isn't a number.
        desk.player.Do([&] {
            auto& app = desk.App<App>(desk.player);
            app.Send<&App::CmdReportSolved>();
            app.Send<&App::CmdSetWave>(SineWave{NAN, NAN, NAN});
            app.Send<&App::CmdReportSolved>();
            app.Send<&App::CmdResetGame>();
        });
        desk.crew.Run(0.5);
        CHECK_FALSE(desk.IsSolved());
        CHECK(desk.Looks(desk.watcher) == desk.Looks(desk.player));
        if (difficulty == 3) TakePicture(desk.crew, desk.player, "waves");

        SineWave target = desk.player.Do(
            [&] { return desk.Find(desk.player, "Target")->Get<SineWaveVisualizer>()->Wave(); });
        desk.crew.frameSeconds = 1 / std::array{15.0, 50.0, 240.0}[size_t(difficulty - 1)];
        for (int axis = 0; axis < difficulty; ++axis) {
            float share = (target[axis] - App::Ranges[axis].x) / (App::Ranges[axis].y - App::Ranges[axis].x);
            desk.Click(std::string(rows[axis]) + "/Slider/Track", {share, 0.5f});
        }
        CHECK_FALSE(desk.IsSolved()); // it takes a moment, on fast and slow machines alike
        desk.crew.Run(1.5);
        desk.crew.frameSeconds = 0.02;
        CHECK(desk.IsSolved());
        CHECK(desk.Looks(desk.watcher) == desk.Looks(desk.player));
    }
}

TEST_CASE("the noise stops while the screen asks for a badge" * doctest::test_suite("games")) {
    PuzzleDesk desk;
    auto isHeard = [&] {
        return desk.watcher.Do([] {
            return std::ranges::any_of(GameObject::FindAll<AudioSource>(), [](const AudioSource* source) {
                return source->IsPlaying() && source->clip && source->clip->name == "Static";
            });
        });
    };
    desk.Open("FrequencyMatching");
    CHECK(isHeard());
    desk.watcher.Do([&] { desk.desk.Station(desk.watcher).GetBadgeReader()->ServerRemoveBadge(true); });
    desk.crew.Run(0.5);
    CHECK_FALSE(isHeard());
    desk.desk.SignIn(desk.player);
    CHECK(isHeard());
}
