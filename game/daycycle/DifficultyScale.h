// Work targets grow with the crew.
#pragma once

namespace DifficultyScale {
constexpr float DefaultSlope = 0.5f; // for each player after the first

float Factor(int players, float slope);
float CurrentFactor(float slope);
int Scale(int baseValue, int players, float slope); // rounded up; values below 1 stay unchanged
int ScaleForCurrentCrew(int baseValue, float slope);
}
