// Lamps in rows. A press switches a lamp and those right beside it; the aim is to have all lit, or all dark.
#pragma once

#include "engine/data/Type.h"

#include <vector>

class Random;

struct LightsOutBoard {
    int width = 0, height = 0;
    std::vector<uint8_t> cells; // row by row from the top; 1 is lit
    RECORD(LightsOutBoard);

    // Darkness after so many presses, which lie apart from each other. Tells how many it took.
    int Deal(Random& random, int presses);
    void Press(int index);
    bool IsSolved() const;
    void Check() const; // throws for one that nobody can have dealt

private:
    void Flip(int x, int y);
};
