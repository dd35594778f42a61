// The money accounts of a world, one for each player who was ever in it.
#pragma once

#include "engine/base/Log.h"

#include <cstdint>
#include <string>

namespace FinanceManager {
// Publishes the account's balance to its player.
inline void GetOrCreateAccount(uint64_t player, const std::string& name) {
    (void)player, (void)name;
    NOT_BUILT("money accounts");
}
}
