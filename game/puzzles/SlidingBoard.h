// Tiles on a board with one gap, into which its neighbours slide. Each coloured tile has to reach its target; the
// plain ones only fill the board. Cells count row by row from the upper left.
#pragma once

#include "engine/data/Type.h"

#include <vector>

class Random;

struct SlidingBoard {
    int width = 0, height = 0;
    std::vector<uint8_t> tiles;   // 0 is the gap; then come the coloured ones from 1 on, then the plain ones
    std::vector<int32_t> targets; // where the coloured tiles belong, in their order
    RECORD(SlidingBoard);

    static int MostColored(int width, int height) { return (width * height - 1) / 2; }
    static SlidingBoard Deal(int width, int height, int colored, Random& random); // can always be solved

    int Distance(int a, int b) const; // in steps
    int CellOf(int tile) const;       // -1 when there is none
    int Gap() const { return CellOf(0); }
    bool CanSlide(int cell) const; // into the gap
    void Slide(int cell);
    bool IsOnTarget(int cell) const; // the coloured tile there
    bool IsSolved() const;
    void Check() const; // throws for one that nobody can have dealt
};
