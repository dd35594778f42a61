// Tiles on a board with one gap, which neighbours can slide into. Each coloured tile has to reach its target; the
// plain ones just fill the board. Cells are numbered row by row from the top left.
#pragma once

#include "engine/data/Type.h"

#include <vector>

class Random;

struct SlidingBoard {
    int width = 0, height = 0;
    std::vector<uint8_t> tiles;   // 0: the gap; from 1 on: coloured tiles, then plain ones
    std::vector<int32_t> targets; // for each coloured tile
    RECORD(SlidingBoard);

    static int MostColored(int width, int height) { return (width * height - 1) / 2; }
    static SlidingBoard Deal(int width, int height, int colored, Random& random); // always solvable

    int Distance(int a, int b) const; // in steps
    int CellOf(int tile) const;       // -1 if there is none
    int Gap() const { return CellOf(0); }
    bool CanSlide(int cell) const; // into the gap
    void Slide(int cell);
    bool IsOnTarget(int cell) const; // the coloured tile in it
    bool IsSolved() const;
    void Check() const; // throws for a board that can't have been dealt
};
