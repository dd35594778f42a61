#include "game/player/GameManager.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/notices/TipsHistory.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/session/SpawnRoom.h"

#include <algorithm>

COMPONENT_CLASS(GameManager) { type.order = -500; }

static PeerLocal<Event<>> s_seatsChanged, s_menuWanted;

Event<>& GameManager::SeatsChanged() { return *s_seatsChanged; }
Event<>& GameManager::MenuWanted() { return *s_menuWanted; }

void GameManager::Awake() {
    if (*s_instance) return Destroy(gameObject);
    *s_instance = this;
    TipsHistory::Replaced().Add(this, [] {
        if (!NetworkServer::IsActive()) return;
        for (PlayerController* player : GetAllPlayerControllers()) {
            player->ServerClearSeenTips();
            player->ServerPushSeenTips();
        }
    });
}

std::vector<PlayerController*> GameManager::GetAllPlayerControllers() {
    std::vector<PlayerController*> players;
    if (GameManager* manager = Instance())
        for (const auto& player : manager->_players)
            if (player) players.push_back(player.Get());
    return players;
}

std::vector<PlayerController*> GameManager::GetKnownPlayers() {
    std::vector<PlayerController*> players = GetAllPlayerControllers();
    std::erase_if(players, [](PlayerController* player) { return player->steamId == uint64_t(0); });
    return players;
}

int GameManager::PlayerCount() { return std::max(1, int(GetAllPlayerControllers().size())); }

std::vector<Player*> GameManager::GetAllPlayerCharacters() {
    std::vector<Player*> characters;
    for (PlayerController* player : GetAllPlayerControllers())
        if (player->player) characters.push_back(player->player.Get());
    return characters;
}

void GameManager::AddPlayer(PlayerController& player) {
    if (std::find(_players.begin(), _players.end(), &player) != _players.end()) return;
    _players.push_back(player);
    SeatsChanged().Raise();
}

void GameManager::RemovePlayer(PlayerController& player) {
    std::erase_if(_players, [&](const auto& each) { return !each || each == &player; });
    SeatsChanged().Raise();
}

PlayerController* GameManager::GetPlayerControllerFromIndex(int index) const {
    for (PlayerController* player : GetAllPlayerControllers())
        if (player->index == index) return player;
    return nullptr;
}

NetworkIdentity* GameManager::GetIdentityFromNetId(uint32_t netId) {
    NetworkIdentity* identity = NetworkServer::IsActive() ? NetworkServer::Find(netId) : nullptr;
    return identity ? identity : NetworkClient::Find(netId);
}

PlayerController* GameManager::GetPlayerControllerFromNetId(uint32_t netId) const {
    NetworkIdentity* identity = GetIdentityFromNetId(netId);
    return identity ? identity->gameObject.Get<PlayerController>() : nullptr;
}

PlayerController* GameManager::GetPlayerControllerFromSteamId(uint64_t id) {
    for (PlayerController* player : GetAllPlayerControllers())
        if (id != 0 && player->steamId == id) return player;
    return nullptr;
}

PlayerController* GameManager::GetClosestPlayerToPoint(Vector3 point) const {
    PlayerController* closest = nullptr;
    float best = 0;
    for (PlayerController* player : GetAllPlayerControllers()) {
        if (!player->player) continue;
        float distance = Distance(player->player->transform.Position(), point);
        if (!closest || distance < best) closest = player, best = distance;
    }
    return closest;
}

int GameManager::GetAvailablePlayerIndex() const {
    for (int index = 0; index < MaxPlayers; ++index)
        if (!GetPlayerControllerFromIndex(index)) return index;
    return -1;
}

std::pair<Vector3, Quaternion> GameManager::GetSpawnPoint(int index) const {
    for (SpawnRoom* room : GameObject::FindAll<SpawnRoom>())
        if (const Transform* point = room->PlayerIndex() == index ? room->SpawnPoint() : nullptr)
            return {point->Position(), point->Rotation()};
    LogWarning("[GameManager] No QuartersRoom registered for player index {}, spawning at origin", index);
    return {};
}

int GameManager::ServerFindRoom(uint64_t steamId, int now) {
    auto roomOf = [&](uint64_t resident) {
        for (int room = 0; room < MaxPlayers; ++room) {
            const PlayerController* other = GetPlayerControllerFromIndex(room);
            bool isFree = room == now || !other || other->steamId == 0u;
            if (isFree && _residents[size_t(room)] == resident) return room;
        }
        return -1;
    };
    int room = roomOf(steamId);
    if (room < 0 && _residents[size_t(now)] != 0) room = roomOf(0);
    if (room < 0) room = now;
    _residents[size_t(room)] = steamId;
    return room;
}

void GameManager::ServerNoteResident(uint64_t steamId, int room) {
    if (room >= 0 && room < MaxPlayers && _residents[size_t(room)] == 0) _residents[size_t(room)] = steamId;
}

void GameManager::BackToMenu() {
    if (_returningToMenu) return;
    _returningToMenu = true;
    MenuWanted().Raise();
}
