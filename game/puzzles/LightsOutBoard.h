// Lamps in rows. A press switches a lamp and the ones right next to it; the aim is to have all lit, or all dark.
#pragma once

#include "engine/data/Type.h"

#include <vector>

class Random;

struct LightsOutBoard {
    int width = 0, height = 0;
    std::vector<uint8_t> cells; // row by row from the top; 1 is lit
    RECORD(LightsOutBoard);

    // A board that needs exactly this many presses. There must be such boards.
    void Deal(Random& random, int presses);
    void Press(int index);
    bool IsSolved() const;
    void Check() const; // throws for a board that can't have been dealt

private:
    void Scramble(Random& random, int presses);         // from a dark board, with presses spaced apart
    bool IsSolvableIn(int presses, int from = 0) const; // pressing only this lamp and later ones
    void Flip(int x, int y);
};
