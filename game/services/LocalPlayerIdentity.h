// Identifies the player on this machine by a 64-bit id that stays the same from game to game. Accounts and statistics
// use it. A key beside it in the preferences proves that the id is theirs.
#pragma once

#include "game/services/PlayerProof.h"

#include <cstdint>
#include <string>

namespace LocalPlayerIdentity {
uint64_t GetId();
PlayerProof Prove(const std::optional<Digest>& line); // to the host at the line's other end
uint64_t GetSteamId();                                // 0 without Steam
uint64_t GetOtherId(); // the id without Steam if it is running, otherwise Steam's, for older worlds; 0: none
std::string GetName(); // empty if no service knows one
uint64_t GenerateFallbackId();
uint64_t FallbackIdOf(std::string_view key); // of a PlayerProof: for players who can't have the id they name
}
