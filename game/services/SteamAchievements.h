// What this machine's player has achieved and counted, as Steam keeps it.
#pragma once

#include "engine/base/Log.h"

namespace SteamAchievements {
inline void RequestStats() { NOT_BUILT("achievements and leaderboards"); }
inline void StoreNow() { NOT_BUILT("achievements and leaderboards"); }
template <class Message>
void OnMessage(const Message&) { // for whatever the server says was earned
    NOT_BUILT("achievements and leaderboards");
}
}
