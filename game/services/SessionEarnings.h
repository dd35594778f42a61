// What one session can give a player at all. Its host says what is earned, and may be a modified one; no honest game
// comes near these limits. They stand in Data/platform.
#pragma once

#include <cstdint>
#include <string>

namespace SessionEarnings {
// As much of the amount as the session can have given by now; none of what is counted nowhere.
double Take(const std::string& stat, double amount);
bool HasAchievement(const std::string& id);
bool HasBits(const std::string& maskStat, const std::string& countStat, int32_t bits);
bool CanReach(const std::string& board, int32_t score);
}
