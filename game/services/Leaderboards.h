// What the server tells each player's own client to enter into the platform's leaderboards. On other peers nothing here
// does anything.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace Leaderboards {
void ServerSubmitBest(uint64_t steamId, const std::string& board, int score);
void ServerSubmitSpeedrunCrew(const std::string& board, int milliseconds, std::vector<int32_t> details);
void ServerSyncLifetimeCrew(); // everybody's totals over all their games
}
