// The lobby in which Steam shows a hosted game to the host's friends.
#pragma once

#include "engine/base/Log.h"

namespace SteamLobby {
// Tells how many players there are, and whether more may come.
inline void UpdateLobbyMemberLimit() { NOT_BUILT("Steam's lobbies"); }
inline void NotifyConnectFailed(std::string_view messageKey) {
    (void)messageKey;
    NOT_BUILT("Steam's lobbies");
}
inline void LeaveCurrentLobby() { NOT_BUILT("Steam's lobbies"); }
}
