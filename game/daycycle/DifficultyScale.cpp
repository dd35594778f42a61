#include "game/daycycle/DifficultyScale.h"

#include "game/player/GameManager.h"

namespace DifficultyScale {
float Factor(int players, float slope) { return 1 + Max(0, slope) * float(std::max(0, players - 1)); }
float CurrentFactor(float slope) { return Factor(GameManager::PlayerCount(), slope); }
int Scale(int baseValue, int players, float slope) {
    return baseValue < 1 ? baseValue : CeilToInt(Factor(players, slope) * float(baseValue));
}
int ScaleForCurrentCrew(int baseValue, float slope) {
    return Scale(baseValue, GameManager::PlayerCount(), slope);
}
}
