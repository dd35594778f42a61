#include "game/services/Achievements.h"

#include "engine/base/OrderedSet.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Peer.h"
#include "game/player/PlayerController.h"
#include "game/session/GameManager.h"
#include "game/session/SessionMessages.h"

static PeerLocal<OrderedSet<std::string>> s_granted;

void Achievements::ServerGrant(uint64_t player, const std::string& id) {
    PlayerController* controller = GameManager::FromSteamId(player);
    if (!NetworkServer::IsActive() || !controller || !controller->Owner()) return;
    std::string grant = std::to_string(player) + " " + id;
    if (s_granted->Contains(grant)) return;
    s_granted->Add(grant);
    controller->Owner()->Send(AchievementMessage{id});
}

void Achievements::ServerGrantCrew(const std::string& id) {
    for (PlayerController* player : GameManager::Players()) ServerGrant(player->steamId, id);
}

void Achievements::ServerAddStat(Connection* player, const std::string& stat, int amount) {
    if (NetworkServer::IsActive() && player && player->Player() && amount > 0)
        player->Send(StatMessage{.stat = stat, .amount = amount});
}

void Achievements::ServerAddStatCrew(const std::string& stat, int amount) {
    for (PlayerController* player : GameManager::Players()) ServerAddStat(player->Owner(), stat, amount);
}
