// With EGGSHIFT_PICTURES=FOLDER, pictures are saved there.
#include "game/puzzles/PipePuzzleApp.h"

#include "engine/math/Random.h"
#include "game/puzzles/testing/PuzzleDesk.h"

#include <doctest/doctest.h>

namespace {
// Looks for a way from the source to the sink that the pieces allow, and turns them to fit it.
class PipeFitter {
public:
    // Keeps a reference and turns the caller's pieces, so the board has to outlive the fitter.
    explicit PipeFitter(PipeBoard& board) : _board(board), _used(board.pieces.size()) {}

    bool Fit() {
        _used[size_t(_board.source)] = true;
        // The source is an end, so its turns are also the side it opens to.
        return Go(_board.source, _board.At(_board.source).turns);
    }
    std::vector<int> clicks; // cells, once for each quarter turn

private:
    // Leaves a cell through one of its sides.
    bool Go(int from, int side) {
        int x = from % _board.width + (side == 1) - (side == 3),
            y = from / _board.width + (side == 2) - (side == 0);
        int cell = x + y * _board.width, back = (side + 2) % 4;
        // The edges are tested before the cell is used as an index.
        if (x < 0 || x >= _board.width || y < 0 || y >= _board.height || _used[size_t(cell)]) return false;
        if (cell == _board.sink) return _board.At(cell).IsOpen(back);
        _used[size_t(cell)] = true;
        uint8_t before = _board.pieces[size_t(cell)];
        size_t clicked = clicks.size();
        // Every turn logs a click, so a piece that fits after three turns appears three times in a
        // row. On success the loop is left at once and the piece stays as it fits.
        for (int turns = 0; turns < 4; ++turns, _board.Turn(cell), clicks.push_back(cell))
            for (int out = 0; out < 4; ++out)
                if (out != back && _board.At(cell).IsOpen(back) && _board.At(cell).IsOpen(out) &&
                    Go(cell, out))
                    return true;
        _board.pieces[size_t(cell)] = before;
        // Four turns in vain have logged this cell four times; the calls further on have already
        // removed their own clicks.
        clicks.resize(clicked);
        // Unlike in FindRoute, a failed cell is released: its piece may still fit when entered
        // from another side.
        _used[size_t(cell)] = false;
        return false;
    }

    PipeBoard& _board;
    std::vector<bool> _used;
};
}

TEST_CASE("pipes: every board can be solved, and is dry at first") {
    Random random(7);
    for (auto [size, deals] : {std::pair(4, 2000), {6, 1000}, {8, 500}})
        for (int i = 0; i < deals; ++i) {
            PipeBoard board = PipeBoard::Deal(size, size, random);
            std::vector<bool> filled = board.Filled();
            // The source itself is the one filled cell.
            CHECK(std::count(filled.begin(), filled.end(), true) == 1);
            CHECK_FALSE(board.CanTurn(board.sink));
            REQUIRE(PipeFitter(board).Fit());
            CHECK(board.IsSolved());
        }
}

TEST_CASE("pipes are turned by the mouse, and the others see it") {
    PuzzleDesk desk;
    for (int difficulty : {3, 1}) {
        desk.Open("Pipes", difficulty);
        // A copy, so the fitter's turns don't touch the board on the screen, which has to be
        // solved by clicks.
        PipeBoard board = desk.App<PipePuzzleApp>(desk.player).Board();
        CHECK(board.width == (difficulty == 1 ? 4 : 8));
        TakePicture(desk.crew, desk.player, "pipes-" + std::to_string(difficulty));
        PipeFitter fitter(board);
        REQUIRE(fitter.Fit());
        // The large board is left unfinished on purpose, to check below that it doesn't count as
        // solved.
        if (difficulty == 3) fitter.clicks.resize(6);
        for (int cell : fitter.clicks) desk.Click("Piece " + std::to_string(cell));
        // Lets the turning tiles come to rest before the two screens are compared.
        desk.crew.Run(1);
        CHECK(desk.Looks(desk.watcher) == desk.Looks(desk.player));
        CHECK(desk.IsSolved() == (difficulty == 1));
        TakePicture(desk.crew, desk.player, "pipes-played-" + std::to_string(difficulty));
    }
}
