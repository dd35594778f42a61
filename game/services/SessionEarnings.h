// The most that one session can give a player. Its host says what is earned, and might be a modified one; no honest
// game comes near these limits. They are in Data/platform.
#pragma once

#include <cstdint>
#include <string>

namespace SessionEarnings {
// As much of the amount as the session can have given by now; 0 for a stat without a limit.
double Take(const std::string& stat, double amount);
bool HasAchievement(const std::string& id);
bool HasBits(const std::string& maskStat, const std::string& countStat, int32_t bits);
bool CanReach(const std::string& board, int32_t score);
}
