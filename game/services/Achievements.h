// What players achieve and what is counted about them, as the server decides it. It tells each player's own
// client, which keeps it on the platform it runs on. On other peers than the server nothing here does anything.
#pragma once

#include <cstdint>
#include <string_view>

class Connection;

namespace Achievements {

// The client that plays as this person; none if nobody does.
Connection* FindConnection(uint64_t steamId);

// Each achievement is sent to each person once in a run of the program.
void ServerGrant(Connection* connection, std::string_view id);
void ServerGrant(uint64_t steamId, std::string_view id);
void ServerGrantCrew(std::string_view id);

// Amounts above 0 only. Batched ones, for what happens all the time, wait here until they make a whole.
void ServerAddStat(Connection* connection, std::string_view stat, int32_t amount);
void ServerAddStat(uint64_t steamId, std::string_view stat, int32_t amount);
void ServerAddStatCrew(std::string_view stat, int32_t amount);
void ServerAddStatBatched(Connection* connection, std::string_view stat, float amount);
void ServerAddStatBatched(uint64_t steamId, std::string_view stat, float amount);
void ServerAddFloatStat(Connection* connection, std::string_view stat, float amount);
void ServerAddFloatStat(uint64_t steamId, std::string_view stat, float amount);

// Marks kinds of things that the player has met: bits of `maskStat`, whose number stands in `countStat`.
void ServerSetStatBits(uint64_t steamId, std::string_view maskStat, std::string_view countStat, int32_t bits);
}
