/*
 * Turns a lobby's published text into numbers that the friends' and the public list can judge
 * alike.
 */
#include "game/menus/lobbies/LobbyFacts.h"

#include "engine/data/Format.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/hosting/SteamLobby.h"
#include "game/services/SteamManager.h"

namespace LobbyFacts {

Crew CrewOf(uint64_t lobby) {
    const PlayersPlatform& steam = *SteamManager::Platform();
    const MyNetworkManager* manager = MyNetworkManager::Instance();
    // A count that is missing, unreadable or negative, such as "-1", gives way to the number of
    // lobby members.
    std::optional<int> told = Parse<int>(steam.LobbyData(lobby, "player_count"));
    return {told && *told >= 0 ? *told : int(steam.LobbyMembers(lobby).size()),
            manager ? manager->maxConnections : 4};
}

bool MayBeAlive(uint64_t lobby) {
    return SteamLobby::HeartbeatAge(lobby) <= SteamLobby::HeartbeatStaleSeconds;
}
}
