#include "game/puzzles/PuzzleApp.h"

#include "engine/math/Random.h"
#include "engine/net/testing/LyingHost.h"
#include "game/notices/testing/Told.h"
#include "game/player/Player.h"
#include "game/puzzles/LightsOutApp.h"
#include "game/puzzles/testing/PuzzleDesk.h"

#include <doctest/doctest.h>

TEST_CASE("a puzzle is the same for everyone, whoever joins, takes over, or asks for another one" *
          doctest::test_suite("puzzles")) {
    PuzzleDesk desk;
    desk.Open("LightsOut");
    auto isShared = [&](PlayingMember& other) {
        desk.crew.Run(0.5);
        return desk.Looks(other) == desk.Looks(desk.player);
    };
    std::string dealt = desk.Looks(desk.player);
    desk.Click("Lamp 1");
    PlayingMember& late = desk.crew.Join();
    desk.crew.RunUntil([&] { return late.InWorld(); }, 30);
    CHECK(isShared(late));
    CHECK(desk.Looks(late) != dealt);

    // Only the seated player can move.
    std::string before = desk.Looks(desk.player);
    late.Do([&] {
        auto& app = desk.App<LightsOutApp>(late);
        app.Send<&LightsOutApp::CmdToggle>(0);
        app.ResetPuzzle();
        app.RegeneratePuzzle();
    });
    desk.player.Do([&] { // there is no such lamp
        for (int lamp : {-1, 9}) desk.App<LightsOutApp>(desk.player).Send<&LightsOutApp::CmdToggle>(lamp);
    });
    CHECK(isShared(desk.watcher));
    CHECK(desk.Looks(desk.player) == before);

    // A press that is too late for the old board, and too early for the new one.
    desk.desk.PointAt(desk.player, "Lamp 4");
    desk.player.Do([&] { desk.App<PuzzleApp>(desk.player).RegeneratePuzzle(); });
    desk.player.Click();
    desk.crew.Frame();
    CHECK(isShared(desk.watcher));
    desk.Click("Lamp 4");
    CHECK(isShared(desk.watcher));
    dealt = desk.Looks(desk.player);
    desk.Click("Another"); // the button in the bar
    CHECK(isShared(desk.watcher));
    CHECK(desk.Looks(desk.player) != dealt);

    desk.desk.StandUp(desk.player);
    desk.desk.SitDown(late);
    desk.desk.Click(late, "Lamp 8");
    CHECK(isShared(late));
    CHECK(isShared(desk.watcher));
}

TEST_CASE("of two who sit down at a puzzle at once, the first one can play, and both see the same" *
          doctest::test_suite("puzzles")) {
    PuzzleDesk desk;
    desk.Open("LightsOut", 3);
    desk.desk.PointAt(desk.player, "Lamp 1");
    for (bool isGuestFirst : {false, true}) {
        CAPTURE(isGuestFirst);
        PlayingMember &first = isGuestFirst ? desk.player : desk.watcher,
                      &second = isGuestFirst ? desk.watcher : desk.player;
        for (PlayingMember* member : {&first, &second}) desk.desk.StandUp(*member);
        desk.crew.SitDownTogether(first, second, desk.desk.Station(first));
        desk.crew.Run(0.06); // until the screen is in view
        second.HoldButton(), desk.crew.Frame();
        second.HoldButton("leftButton", false), desk.crew.Run(1);
        CHECK_FALSE(second.Body()->CurrentStation());
        desk.crew.RunUntil([&] { return LastTip(second) == "Tip_SeatTaken"; }, 2);
        std::string before = desk.Looks(second);
        CHECK(desk.Looks(first) == before);
        desk.desk.Click(first, "Lamp 9");
        CHECK(desk.Looks(second) != before);
        CHECK(desk.Looks(second) == desk.Looks(first));
    }
}

TEST_CASE("puzzles can be used again, easier or harder" * doctest::test_suite("puzzles")) {
    PuzzleDesk desk;
    for (const char* name : {"LightsOut", "SlidingTiles", "Pipes", "NumberCode", "WordScramble", "SkillCheck",
                             "CircleSkillCheck"}) {
        CAPTURE(name);
        desk.Open(name, 1);
        std::string looks = desk.Looks(desk.player);
        for (int difficulty : {3, 2, 1}) {
            desk.watcher.Do([&] {
                desk.desk.Station(desk.watcher).OpenApp(&desk.App<ComputerApp>(desk.watcher), difficulty);
            });
            desk.crew.Run(0.7);
            CHECK(desk.Looks(desk.watcher) == desk.Looks(desk.player));
            CHECK(desk.Looks(desk.player) != std::exchange(looks, desk.Looks(desk.player)));
        }
    }
    for (PlayingMember* member : {&desk.watcher, &desk.player}) CHECK_FALSE(member->Logged("error: "));
}

TEST_CASE("no player crashes on a board that a host has made up" * doctest::test_suite("made-up")) {
    PuzzleDesk desk;
    Random random(1);
    auto hearLies = [&] {
        desk.player.Do([&] { LyingHost::TellOf(desk.App<PuzzleApp>(desk.player), random); });
        desk.crew.Frame();
    };
    auto tryTo = [&](void (Desk::*move)(PlayingMember&)) {
        try {
            (desk.desk.*move)(desk.player);
        } catch (const std::exception&) { // in a frame's hook, only that hook would fail
        }
    };
    for (const char* name :
         {"LightsOut", "SlidingTiles", "Pipes", "Memory", "SimonSays", "NumberCode", "SkillCheck",
          "WordScramble", "CircleSkillCheck", "PressureBalancing", "FrequencyMatching"}) {
        desk.Open(name, 2);
        for (int visits = 0; visits < 3; ++visits) {
            tryTo(&Desk::StandUp); // players who only watch see everything that the host sends
            for (int lies = 0; lies < 5; ++lies) hearLies();
            tryTo(&Desk::SitDown); // which rebuilds the screen
            hearLies();
            desk.player.Click();
            desk.crew.Frame();
        }
    }
    CHECK(desk.player.InWorld());
    CHECK(desk.player.Body()->CurrentStation()); // nobody is kept from a seat by what failed there
}
