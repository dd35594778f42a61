/*
 * Deals, changes and judges a board kept as one list of cells. Deal takes the places of the
 * coloured tiles, their targets and the gap from a single shuffle, so no two of them share a cell.
 * Slide checks nothing itself and needs a cell that CanSlide has accepted. Plain tiles don't
 * matter for solving.
 */
#include "game/puzzles/SlidingBoard.h"

#include "engine/math/Random.h"

#include <algorithm>
#include <numeric>

DESCRIBE_RECORD(SlidingBoard, width, height, tiles, targets)

// Coloured tiles, their targets and the gap are separate if possible, so none starts on its target. And as there are
// always two plain tiles to swap, every board can be solved.
SlidingBoard SlidingBoard::Deal(int width, int height, int colored, Random& random) {
    SlidingBoard board{width, height, std::vector<uint8_t>(size_t(width * height)), {}};
    std::vector<int> cells(board.tiles.size());
    std::iota(cells.begin(), cells.end(), 0);
    // With 3 coloured tiles, the shuffled places 0 to 2 hold the tiles, 3 to 5 their targets, and
    // 6 the gap.
    auto drawn = size_t(2 * colored + 1);

    auto lieApart = [&](int spacing) {
        for (size_t i = 0; i < drawn; ++i)
            for (size_t j = 0; j < i; ++j)
                if (board.Distance(cells[i], cells[j]) < spacing) return false;
        return true;
    };
    int spacing = std::max(2, (width + height) / 3);
    for (int attempt = 1; attempt <= 1000; ++attempt) {
        Shuffle(cells, random);
        if (lieApart(spacing)) break;
        // A small board may have no room for the spacing, so it drops after every 200 failures. At
        // 1 any shuffle passes, since the cells all differ.
        if (attempt % 200 == 0 && spacing > 1) --spacing;
    }

    auto tileAt = [&](size_t place) -> uint8_t& { return board.tiles[size_t(cells[place])]; };
    for (size_t i = 0; i < size_t(colored); ++i) tileAt(i) = uint8_t(i + 1);
    board.targets.assign(cells.begin() + colored, cells.begin() + 2 * colored);
    int next = colored + 1, gap = cells[drawn - 1];
    // A 0 means not filled yet, so coloured tiles are kept, and the gap is skipped to remain the
    // only 0.
    for (size_t cell = 0; cell < board.tiles.size(); ++cell)
        if (int(cell) != gap && !board.tiles[cell]) board.tiles[cell] = uint8_t(next++);
    return board;
}

void SlidingBoard::Check() const {
    // SlidingPuzzleApp uses tile numbers as indices into a list as long as the board, so each has
    // to be below the number of cells.
    auto isTile = [&](uint8_t tile) { return tile < tiles.size(); };
    if (width < 1 || height < 1 || tiles.size() != size_t(width) * size_t(height) ||
        !std::ranges::all_of(tiles, isTile))
        throw std::runtime_error("tiles that fit no board");
}

int SlidingBoard::Distance(int a, int b) const {
    // Rows and columns count separately: on a board 4 wide, cells 3 and 4 are 4 steps apart, so no
    // tile slides around the edge.
    return std::abs(a % width - b % width) + std::abs(a / width - b / width);
}

int SlidingBoard::CellOf(int tile) const {
    auto found = std::find(tiles.begin(), tiles.end(), tile);
    return found == tiles.end() ? -1 : int(found - tiles.begin());
}

bool SlidingBoard::CanSlide(int cell) const {
    int gap = Gap();
    return cell >= 0 && cell < int(tiles.size()) && gap >= 0 && Distance(cell, gap) == 1;
}

void SlidingBoard::Slide(int cell) { std::swap(tiles[size_t(cell)], tiles[size_t(Gap())]); }

bool SlidingBoard::IsOnTarget(int cell) const {
    size_t tile = tiles[size_t(cell)];
    // Tile 1 belongs to targets[0]. The gap and the plain tiles fall outside the range and are
    // never on target.
    return tile >= 1 && tile <= targets.size() && targets[tile - 1] == cell;
}

bool SlidingBoard::IsSolved() const {
    for (int32_t target : targets)
        if (target < 0 || target >= int(tiles.size()) || !IsOnTarget(target)) return false;
    return true;
}
