/*
 * Holds the rules of the lamp board and deals boards of a set difficulty. Deal scrambles a dark
 * board with presses, then has IsSolvableIn look for a shorter solution and starts over if there
 * is one.
 */
#include "game/puzzles/LightsOutBoard.h"

#include "engine/math/Random.h"

#include <algorithm>
#include <cstdlib>

DESCRIBE_RECORD(LightsOutBoard, width, height, cells)

void LightsOutBoard::Check() const {
    if (width < 1 || height < 1 || cells.size() != size_t(width) * size_t(height))
        throw std::runtime_error("lamps that are not in rows");
}

void LightsOutBoard::Flip(int x, int y) {
    // Presses at the edge reach past the board; those lamps are left out.
    if (x < 0 || y < 0 || x >= width || y >= height) return;
    uint8_t& cell = cells.at(size_t(x + y * width));
    cell = cell == 0;
}

void LightsOutBoard::Press(int index) {
    int x = index % width, y = index / width;
    Flip(x, y);
    Flip(x - 1, y), Flip(x + 1, y);
    Flip(x, y - 1), Flip(x, y + 1);
}

bool LightsOutBoard::IsSolved() const {
    // With no cells the test is never run, so an empty board counts as solved.
    return std::ranges::all_of(cells, [&](uint8_t cell) { return cell == cells[0]; });
}

// Presses can be made in any order, and never pay off twice.
bool LightsOutBoard::IsSolvableIn(int presses, int from) const {
    if (IsSolved()) return true;
    for (; presses > 0 && from < int(cells.size()); ++from) {
        LightsOutBoard next = *this;
        next.Press(from);
        // Later presses start after this lamp, so each set of lamps is tried once.
        if (next.IsSolvableIn(presses - 1, from + 1)) return true;
    }
    return false;
}

void LightsOutBoard::Deal(Random& random, int presses) {
    do Scramble(random, presses);
    while (IsSolvableIn(presses - 1));
}

void LightsOutBoard::Scramble(Random& random, int presses) {
    // A 3 by 3 board gets spacing 1, a 4 by 4 board 2. Distance is counted in steps along rows and
    // columns.
    int count = width * height, spacing = std::max(1, std::min(width, height) / 2);
    cells.assign(size_t(count), 0);
    std::vector<int> chosen;
    auto choose = [&](int index) {
        chosen.push_back(index);
        Press(index);
    };
    auto isFree = [&](int index, int distance) {
        return std::ranges::none_of(chosen, [&](int other) {
            return std::abs(index % width - other % width) + std::abs(index / width - other / width) <
                   distance;
        });
    };
    for (int tries = 0; tries < 500 && int(chosen.size()) < presses; ++tries)
        if (int index = random.Int(0, count); isFree(index, spacing)) choose(index);
    // Distance 1 still rules out the same lamp twice, which would cancel itself.
    while (int(chosen.size()) < presses) // there was no room to keep them apart
        if (int index = random.Int(0, count); isFree(index, 1)) choose(index);
}
