// With EGGSHIFT_PICTURES=FOLDER, pictures are saved there.
#include "game/puzzles/SlidingPuzzleApp.h"

#include "engine/math/Random.h"
#include "game/puzzles/testing/PuzzleDesk.h"

#include <doctest/doctest.h>

#include <algorithm>

namespace {
// Plain tiles are all alike, so only the positions of the gap and the coloured tiles matter.
uint32_t Situation(const SlidingBoard& board) {
    uint32_t situation = 0;
    for (int tile = int(board.targets.size()); tile >= 0; --tile)
        situation = situation * uint32_t(board.tiles.size()) + uint32_t(board.CellOf(tile));
    return situation;
}

// The cells to press, in order, for the shortest solution; empty if there is none.
std::vector<int> Solve(const SlidingBoard& start) {
    struct Step {
        SlidingBoard board;
        size_t before;
        int cell;
    };
    size_t situations = 1;
    for (size_t i = 0; i <= start.targets.size(); ++i) situations *= start.tiles.size();
    std::vector<bool> seen(situations);
    std::vector<Step> steps{{start, 0, -1}};
    for (size_t i = 0; i < steps.size(); ++i) {
        if (steps[i].board.IsSolved()) {
            std::vector<int> cells;
            for (size_t at = i; at; at = steps[at].before) cells.insert(cells.begin(), steps[at].cell);
            return cells;
        }
        for (int cell = 0; cell < int(start.tiles.size()); ++cell) {
            if (!steps[i].board.CanSlide(cell)) continue;
            SlidingBoard next = steps[i].board;
            next.Slide(cell);
            if (std::vector<bool>::reference known = seen[Situation(next)]; !known) {
                known = true;
                steps.push_back({std::move(next), i, cell});
            }
        }
    }
    return {};
}
}

TEST_CASE("sliding tiles: every board can be solved, and none starts with a tile in place") {
    Random random(7);
    struct Size {
        int side, colored, deals;
    };
    for (auto [side, colored, deals] : {Size{3, 1, 2000}, {4, 2, 500}, {4, 3, 50}}) {
        for (int i = 0; i < deals; ++i) {
            SlidingBoard board = SlidingBoard::Deal(side, side, colored, random);
            std::vector<uint8_t> tiles = board.tiles;
            std::ranges::sort(tiles);
            for (size_t tile = 0; tile < tiles.size(); ++tile) REQUIRE(tiles[tile] == tile);
            CHECK_FALSE(board.IsSolved());
            CHECK_FALSE(Solve(board).empty());
            for (int32_t target : board.targets) CHECK_FALSE(board.IsOnTarget(target));
        }
    }
    // Rows don't wrap around to the next one.
    SlidingBoard board{3, 3, {1, 2, 3, 0, 4, 5, 6, 7, 8}, {5}};
    CHECK_FALSE(board.CanSlide(2));
    CHECK(board.CanSlide(0));
}

TEST_CASE("sliding tiles are moved by the mouse, and the others see it") {
    PuzzleDesk desk;
    for (int difficulty : {1, 3}) {
        desk.Open("SlidingTiles", difficulty);
        auto& app = desk.App<SlidingPuzzleApp>(desk.player);
        SlidingBoard board = app.Board();
        CHECK(board.width == (difficulty == 1 ? 3 : 4));
        TakePicture(desk.crew, desk.player, "sliding-" + std::to_string(difficulty));
        std::vector<int> way = Solve(board);
        REQUIRE_FALSE(way.empty());
        if (difficulty == 3) way.resize(std::min<size_t>(way.size(), 4));
        for (int cell : way) {
            int tile = board.tiles[size_t(cell)];
            desk.Click(
                (size_t(tile) > board.targets.size() ? "Tile " : "Colored" + std::to_string(tile) + " ") +
                std::to_string(tile));
            desk.crew.Run(0.4);
            board.Slide(cell);
        }
        desk.crew.Run(0.7);
        CHECK(desk.Looks(desk.watcher) == desk.Looks(desk.player));
        CHECK(desk.IsSolved() == (difficulty == 1));
        if (difficulty == 1) TakePicture(desk.crew, desk.player, "sliding-solved");
    }
}
