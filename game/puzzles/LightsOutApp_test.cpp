// With EGGSHIFT_PICTURES=FOLDER pictures stay there.
#include "game/puzzles/LightsOutApp.h"

#include "engine/math/Random.h"
#include "game/puzzles/testing/PuzzleDesk.h"

#include <bit>
#include <doctest/doctest.h>

// The fewest presses that solve it, found by trying all. Each lamp is pressed once or not at all.
static std::vector<int> Solve(const LightsOutBoard& board) {
    std::vector<int> best;
    bool isFound = false;
    for (int presses = 0; presses < 1 << board.cells.size(); ++presses) {
        if (isFound && std::popcount(unsigned(presses)) >= int(best.size())) continue;
        LightsOutBoard tried = board;
        std::vector<int> pressed;
        for (int i = 0; i < int(board.cells.size()); ++i)
            if (presses & 1 << i) tried.Press(i), pressed.push_back(i);
        if (tried.IsSolved()) best = pressed, isFound = true;
    }
    REQUIRE(isFound);
    return best;
}

TEST_CASE("each board of lamps is dealt unsolved, and the presses it names are enough") {
    Random random(1);
    for (auto [size, presses, deals] : {std::tuple(3, 2, 2000), {4, 3, 30}, {4, 4, 30}})
        for (int i = 0; i < deals; ++i) {
            LightsOutBoard board{size, size};
            int moves = board.Deal(random, presses);
            REQUIRE_FALSE(board.IsSolved());
            REQUIRE(int(Solve(board).size()) <= moves);
        }
}

TEST_CASE("lamps are put out by mouse, and put back as they were" * doctest::test_suite("lamps")) {
    PuzzleDesk desk;
    for (int difficulty : {1, 2, 3}) {
        desk.Open("LightsOut", difficulty);
        auto board = [&] {
            LightsOutBoard seen{difficulty == 1 ? 3 : 4, difficulty == 1 ? 3 : 4};
            for (int i = 0; i < seen.width * seen.height; ++i) {
                GameObject* lamp = desk.Find(desk.player, "Lamp " + std::to_string(i));
                seen.cells.push_back(desk.player.Do([&] { return lamp->transform.FindChild("Lit"); })
                                         ->gameObject.IsActiveSelf());
            }
            return seen;
        };
        std::vector<uint8_t> dealt = board().cells;
        desk.Click("Lamp 4");
        CHECK(board().cells != dealt);
        CHECK(desk.Looks(desk.watcher) == desk.Looks(desk.player));
        desk.Click("Reset");
        CHECK(board().cells == dealt);
        for (int lamp : Solve(board())) {
            CHECK_FALSE(desk.IsSolved());
            desk.Click("Lamp " + std::to_string(lamp));
        }
        desk.crew.Run(0.5);
        CHECK(desk.IsSolved());
        CHECK(desk.Find(desk.watcher, "Success"));
        CHECK(desk.Looks(desk.watcher) == desk.Looks(desk.player));
    }
    TakePicture(desk.crew, desk.player, "lamps");
}
