// With EGGSHIFT_PICTURES=FOLDER, pictures are saved there.
#include "game/puzzles/LightsOutApp.h"

#include "engine/math/Random.h"
#include "game/puzzles/testing/PuzzleDesk.h"

#include <doctest/doctest.h>

// Lamps 0 and 2 lit give 1 + 4 = 5. The number serves as an index into Distances.
static size_t NumberOf(const LightsOutBoard& board) { // one bit for each lamp
    size_t number = 0;
    for (size_t i = 0; i < board.cells.size(); ++i) number |= size_t(board.cells[i]) << i;
    return number;
}

// The lamps that one press switches, found by pressing on a dark board. Lamp 0 of a 3 by 3 board
// switches 0, 1 and 3, which gives 1 + 2 + 8 = 11. Applying a press to any board is then an XOR
// with this number.
static size_t Pressed(int size, int lamp) {
    LightsOutBoard board{size, size, std::vector<uint8_t>(size_t(size * size))};
    board.Press(lamp);
    return NumberOf(board);
}

// How many presses each board needs; -1 if it can't be solved.
static std::vector<int> Distances(int size) {
    // One entry for each possible board: 512 for size 3, 65536 for size 4.
    std::vector<int> distances(size_t(1) << size * size, -1);
    // The search starts from both solved boards: 0 is all dark, and the highest number has every
    // lamp lit.
    std::vector<size_t> reached{0, distances.size() - 1};
    for (size_t solved : reached) distances[solved] = 0;
    // Goes by index because the list grows during the walk. Boards are reached in order of
    // distance, so the first visit gives the fewest presses.
    for (size_t i = 0; i < reached.size(); ++i)
        for (int lamp = 0; lamp < size * size; ++lamp) {
            // A press undoes itself, so the way out from a solved board is as long as the way
            // back.
            size_t next = reached[i] ^ Pressed(size, lamp);
            if (distances[next] >= 0) continue;
            distances[next] = distances[reached[i]] + 1;
            reached.push_back(next);
        }
    return distances;
}

TEST_CASE("each board needs as many presses as it says") {
    Random random(1);
    for (auto [size, presses] : {std::pair(3, 2), {4, 3}, {4, 4}}) {
        std::vector<int> distances = Distances(size);
        for (int deal = 0; deal < 3000; ++deal) {
            LightsOutBoard board{size, size};
            board.Deal(random, presses);
            REQUIRE(distances[NumberOf(board)] == presses);
        }
    }
}

TEST_CASE("lamps are switched off by mouse, and reset to how they were" * doctest::test_suite("games")) {
    PuzzleDesk desk;
    for (int difficulty : {1, 2, 3}) {
        desk.Open("LightsOut", difficulty);
        auto board = [&] {
            LightsOutBoard seen{difficulty == 1 ? 3 : 4, difficulty == 1 ? 3 : 4};
            for (int i = 0; i < seen.width * seen.height; ++i) {
                GameObject* lamp = desk.Find(desk.player, "Lamp " + std::to_string(i));
                // Reads the lamps from what the player's screen shows, not from the app's data.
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
        if (difficulty == 3) TakePicture(desk.crew, desk.player, "lamps");
        int size = board().width;
        std::vector<int> distances = Distances(size);
        for (size_t now = NumberOf(board()); distances[now] > 0; now = NumberOf(board())) {
            CHECK_FALSE(desk.IsSolved());
            // While the distance is above 0 some lamp brings the board nearer, so this search
            // ends. The board is read again after each click.
            int lamp = 0;
            while (distances[now ^ Pressed(size, lamp)] >= distances[now]) ++lamp;
            desk.Click("Lamp " + std::to_string(lamp));
        }
        desk.crew.Run(0.5);
        CHECK(desk.IsSolved());
        CHECK(desk.Find(desk.watcher, "Success"));
        CHECK(desk.Looks(desk.watcher) == desk.Looks(desk.player));
    }
}
