// Who plays on this machine: a 64-bit id that stays the same from game to game. Accounts and statistics go by
// it.
#pragma once

#include <cstdint>
#include <string>

namespace LocalPlayerIdentity {
uint64_t GetId();
uint64_t GetSteamId(); // 0 without Steam
uint64_t GetOtherId(); // while Steam did not run, or did: worlds of that time know it. 0 if there was none
std::string GetName(); // empty where no service knows one
uint64_t GenerateFallbackId();
}
