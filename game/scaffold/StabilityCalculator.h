// How well each piece of a scaffold stands. Stability rises from the poles on the ground, and each piece that it
// passes through takes its share. A raised piece also needs bolts that hold it to something which stands.
#pragma once

#include "game/scaffold/ScaffoldGrid.h"

namespace StabilityCalculator {

// Stores the stability of all pieces in the grid, and gives the ids of those that must fall. Pieces on the ground
// are never among them, nor are pending ones.
std::vector<int> RecalculateAll(ScaffoldGrid& grid, float maxStabilityCap = 10);

float GetPieceStability(const ScaffoldGrid& grid, int pieceId); // 0 without a stored one

// After a bolt was loosened: too few are left. This fells pieces on the ground too.
bool LacksBolts(const ScaffoldGrid& grid, int pieceId);

}
