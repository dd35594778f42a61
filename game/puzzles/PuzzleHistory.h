// Which puzzles this crew has solved, and how well.
#pragma once

#include "engine/base/Log.h"

class ComputerApp;

namespace PuzzleHistory {
inline void Reset() { NOT_BUILT("puzzle history"); }
inline int NextShopDifficulty(const ComputerApp&) { // of a puzzle that makes shopping cheaper; never the hardest
    NOT_BUILT("puzzle history");
    return 1;
}
}
