// Which tips each player has seen in this world.
#pragma once

#include "engine/base/Log.h"

#include <cstdint>
#include <string>
#include <vector>

namespace TipsHistory {
inline void Reset(bool loadingSave) {
    (void)loadingSave;
    NOT_BUILT("tips history");
}
inline bool Ready() { return false; } // whether this world's history is known
inline std::vector<std::string> SeenBy(uint64_t player) {
    (void)player;
    return {};
}
// False for a tip that the player had seen already.
inline bool MarkSeen(uint64_t player, const std::string& key) {
    (void)player, (void)key;
    NOT_BUILT("tips history");
    return false;
}
inline void Clear(uint64_t player) {
    (void)player;
    NOT_BUILT("tips history");
}
}
