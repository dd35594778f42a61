// Who plays on this machine: a 64-bit id that stays the same from game to game. Accounts and statistics go by
// it. A key beside it in the preferences proves that it is his.
#pragma once

#include "game/services/PlayerProof.h"

#include <cstdint>
#include <string>

namespace LocalPlayerIdentity {
uint64_t GetId();
PlayerProof Prove(const std::optional<Digest>& line); // to the host at its other end
uint64_t GetSteamId(); // 0 without Steam
uint64_t GetOtherId(); // while Steam did not run, or did: worlds of that time know it. 0 if there was none
std::string GetName(); // empty where no service knows one
uint64_t GenerateFallbackId();
uint64_t FallbackIdOf(std::string_view key); // of a PlayerProof: for who may not have the id that he names
}
