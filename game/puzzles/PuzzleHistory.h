// Which puzzles this crew has solved, and how well.
#pragma once

#include "engine/base/Log.h"

namespace PuzzleHistory {
inline void Reset() { NOT_BUILT("puzzle history"); }
}
