// What the server tells each player's own client to enter into the platform's leaderboards.
#pragma once

#include "engine/base/Log.h"

#include <string>
#include <vector>

namespace Leaderboards {
inline void ServerSyncLifetimeCrew() { NOT_BUILT("achievements and leaderboards"); }
inline void ServerSubmitSpeedrunCrew(const std::string& board, int milliseconds,
                                     const std::vector<int32_t>& details) {
    (void)board, (void)milliseconds, (void)details;
    NOT_BUILT("achievements and leaderboards");
}
}
