// What players achieve and what is counted about them. The server decides it and tells each player's own client, which
// keeps it on the platform it runs on. On other peers nothing here does anything.
#pragma once

#include <cstdint>
#include <string_view>

class Connection;

namespace Achievements {

// The client that this person plays on; null if they aren't playing.
Connection* FindConnection(uint64_t steamId);

// Each achievement is sent to each person once per run of the program.
void ServerGrant(Connection* connection, std::string_view id);
void ServerGrant(uint64_t steamId, std::string_view id);
void ServerGrantCrew(std::string_view id);

// Only amounts above 0. The batched version is for things that happen all the time: amounts wait here until they add up
// to a whole number.
void ServerAddStat(Connection* connection, std::string_view stat, int32_t amount);
void ServerAddStat(uint64_t steamId, std::string_view stat, int32_t amount);
void ServerAddStatCrew(std::string_view stat, int32_t amount);
void ServerAddStatBatched(Connection* connection, std::string_view stat, float amount);
void ServerAddStatBatched(uint64_t steamId, std::string_view stat, float amount);
void ServerAddFloatStat(Connection* connection, std::string_view stat, float amount);
void ServerAddFloatStat(uint64_t steamId, std::string_view stat, float amount);

// Marks kinds of things that the player has met: bits of `maskStat`, whose number is in `countStat`.
void ServerSetStatBits(uint64_t steamId, std::string_view maskStat, std::string_view countStat, int32_t bits);
}
