// With EGGSHIFT_PICTURES=FOLDER, pictures are saved there.
#include "game/puzzles/SimonSaysApp.h"

#include "engine/ui/canvas/UiText.h"
#include "game/puzzles/testing/PuzzleDesk.h"

#include <doctest/doctest.h>

// Every difficulty runs through the same steps: rounds claimed without pressing, one wrong press,
// then three rounds repeated correctly.
TEST_CASE("players repeat the lit tiles, and a mistake brings a new sequence" *
          doctest::test_suite("games")) {
    PuzzleDesk desk;
    for (int difficulty : {1, 2, 3}) {
        desk.Open("SimonSays", difficulty);
        auto status = [&] {
            return desk.player.Do([&] { return *desk.Find(desk.player, "Status")->Get<UiText>()->text; });
        };
        // Tiles are looked up from number 0 until a name isn't found; -1 means that none is lit.
        auto litTile = [&](PlayingMember& member) {
            for (int i = 0; GameObject* tile = desk.Find(member, "Tile " + std::to_string(i)); ++i)
                if (member.Do([&] { return tile->transform.FindChild("Lit"); })->gameObject.IsActiveSelf())
                    return i;
            return -1;
        };
        // Records which tiles light up on this member's screen until the seated player's status
        // asks for input.
        auto watch = [&](PlayingMember& member) {
            std::vector<int> shown;
            int before = -1;
            desk.crew.RunUntil(
                [&] {
                    int lit = litTile(member);
                    // std::exchange returns the tile of the frame before, so a tile counts once
                    // however long it stays lit. The dark frames between flashes give -1, which
                    // lets a repeated tile count again: 2, 2, -1, 2 is recorded as 2, 2.
                    if (std::exchange(before, lit) != lit && lit >= 0) shown.push_back(lit);
                    return status() == "Your turn";
                },
                15);
            return shown;
        };
        // Nobody gets through without pressing.
        desk.player.Do([&] {
            // If these claims finished the puzzle, the first check in the loop of rounds below
            // would fail.
            for (int round = 1; round <= 5; ++round)
                desk.App<SimonSaysApp>(desk.player).Send<&SimonSaysApp::CmdCompleteRound>(round);
        });
        auto press = [&](int tile, bool twice = false) {
            std::string name = "Tile " + std::to_string(tile);
            if (twice) { // a double click
                desk.desk.PointAt(desk.player, name);
                desk.player.HoldButton(), desk.crew.Frame();
                desk.player.HoldButton("leftButton", false), desk.crew.Frame();
            }
            desk.Click(name);
        };

        // The tile after the first one shown, wrapping from 3 to 0, is sure to be a mistake.
        press((watch(desk.player)[0] + 1) % 4);
        desk.crew.Run(0.3); // the connection is sometimes slow
        CHECK(desk.Find(desk.watcher, "Failure"));
        if (difficulty == 1) TakePicture(desk.crew, desk.player, "simon-failed");
        desk.crew.Run(1.5);
        CHECK_FALSE(desk.Find(desk.watcher, "Failure"));

        // Empty in the first round, so std::equal has nothing to compare; later rounds must begin
        // with the steps of the one before.
        std::vector<int> before;
        for (int round = 0; round < 3; ++round) {
            CHECK_FALSE(desk.IsSolved());
            // The second round is read off the watcher's screen, so the playback there is tested
            // too.
            std::vector<int> shown = watch(round == 1 ? desk.watcher : desk.player);
            CHECK(int(shown.size()) == difficulty + round);
            CHECK(std::equal(before.begin(), before.end(), shown.begin()));
            CHECK(desk.Looks(desk.watcher) == desk.Looks(desk.player));
            before = shown;
            // Comparing addresses instead of numbers finds the last press even if the same tile
            // occurs earlier. Only that one is doubled, so a surplus press after a finished round
            // must not count as a mistake.
            for (const int& tile : before) press(tile, &tile == &before.back());
            if (difficulty == 3 && round == 0) TakePicture(desk.crew, desk.player, "simon");
            desk.crew.Run(0.5);
        }
        CHECK(desk.IsSolved());
        CHECK(desk.Looks(desk.watcher) == desk.Looks(desk.player));
    }
}
