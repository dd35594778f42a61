// What players achieve and count. The server decides it; the player's own client tells the platform it runs on.
#pragma once

#include "engine/net/Connection.h"

namespace Achievements {
// All these do nothing for a player who is not there.
void ServerGrant(uint64_t player, const std::string& id); // once while the program runs
void ServerGrantCrew(const std::string& id);
void ServerAddStat(Connection* player, const std::string& stat, int amount);
void ServerAddStatCrew(const std::string& stat, int amount);
}
