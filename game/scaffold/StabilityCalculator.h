// How stable each piece of a scaffold is. Stability comes from the poles on the ground and spreads upwards, and each
// piece on the way uses up its share. A piece above the ground also needs bolts that attach it to something stable.
#pragma once

#include "game/scaffold/ScaffoldGrid.h"

namespace StabilityCalculator {

// Stores the stability of all pieces in the grid, and returns the ids of those that must fall. Pieces on the ground
// are never among them, and neither are pending ones.
std::vector<int> RecalculateAll(ScaffoldGrid& grid, float maxStabilityCap = 10);

float GetPieceStability(const ScaffoldGrid& grid, int pieceId); // 0 if none is stored

// Whether too few bolts are left after one was loosened. This can bring down pieces on the ground too.
bool LacksBolts(const ScaffoldGrid& grid, int pieceId);

}
