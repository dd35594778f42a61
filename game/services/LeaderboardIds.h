// The names of the platform's leaderboards.
#pragma once

#include <algorithm>
#include <fmt/core.h>
#include <string>

namespace LeaderboardIds {
constexpr const char* Earnings = "LIFETIME_EARNINGS";
constexpr const char* DreamEggs = "LIFETIME_DREAM_EGGS";
constexpr const char* ShellsPeeled = "LIFETIME_SHELLS_PEELED";
constexpr const char* TerrainVolume = "LIFETIME_TERRAIN_VOLUME";
constexpr const char* Baskets = "LIFETIME_BASKETS";
constexpr const char* Redozevuzur = "REDOZEVUZUR_HIGH_SCORE";

constexpr const char* SpeedrunPrefix = "SPEEDRUN_"; // one board for each crew size
// The size is held between 1 and 4, so that no other board can be named: 0 gives SPEEDRUN_1P, 3
// gives SPEEDRUN_3P and 6 gives SPEEDRUN_4P.
inline std::string Speedrun(int crew) { return fmt::format("{}{}P", SpeedrunPrefix, std::clamp(crew, 1, 4)); }
}
