#include "game/shop/CoatWardrobeManager.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/player/GameManager.h"
#include "game/player/PlayerController.h"
#include "game/save/SavePart.h"
#include "game/services/Achievements.h"

#include <algorithm>

DESCRIBE_RECORD(CoatOwnership, steamId, ownedMask, equipped)
DESCRIBE_RECORD(CoatPlayerSaveEntry, steamId, ownedCoatIds, equippedCoatId)
DESCRIBE_RECORD(CoatSaveData, players)

COMPONENT_CLASS(CoatWardrobeManager) { PRIVATE_FIELDS(catalog); }

static SavePart s_coats(SaveMember::coats, &CoatWardrobeManager::Instance);

static uint64_t Bit(int coat) {
    return coat >= 0 && coat < CoatCatalog::MaxEntries ? uint64_t(1) << coat : 0;
}

void CoatWardrobeManager::Awake() {
    *s_instance = this;
    if (!_catalog) return LogError("[CoatWardrobeManager] no CoatCatalog assigned");
    if (_catalog->Count() > CoatCatalog::MaxEntries)
        LogError("[CoatWardrobeManager] catalog has {} entries, max is {}", _catalog->Count(),
                 CoatCatalog::MaxEntries);
}

void CoatWardrobeManager::OnClientStart() { AnyCoatChanged().Raise(0); }

void CoatWardrobeManager::OnEntriesChanged(SyncChange, int, const CoatOwnership& old,
                                           const CoatOwnership& now) {
    AnyCoatChanged().Raise(now.steamId ? now.steamId : old.steamId);
}

// Who has what

const CoatOwnership* CoatWardrobeManager::Find(uint64_t player) const {
    auto entry = std::ranges::find(_entries, player, &CoatOwnership::steamId);
    return player == 0 || entry == _entries.end() ? nullptr : &*entry;
}

CoatOwnership CoatWardrobeManager::EntryOf(uint64_t player) const {
    if (const CoatOwnership* entry = Find(player)) return *entry;
    return {player, 0, _catalog ? _catalog->DefaultEquippedIndex() : -1};
}

uint64_t CoatWardrobeManager::GetOwnedMask(uint64_t player) const {
    return EntryOf(player).ownedMask | (_catalog ? _catalog->DefaultOwnedMask() : 0);
}
bool CoatWardrobeManager::IsOwned(uint64_t player, int coat) const {
    return GetOwnedMask(player) & Bit(coat);
}
int CoatWardrobeManager::GetEquipped(uint64_t player) const { return EntryOf(player).equipped; }

Color CoatWardrobeManager::GetEquippedColor(uint64_t player) const {
    return _catalog ? _catalog->ColorAt(GetEquipped(player)) : Color(1, 1, 1);
}

std::vector<int> CoatWardrobeManager::GetOwnedIndices(uint64_t player) const {
    std::vector<int> coats;
    for (int i = 0; _catalog && i < _catalog->OwnableCount(); ++i)
        if (IsOwned(player, i)) coats.push_back(i);
    return coats;
}

bool CoatWardrobeManager::OwnsEveryCoat(uint64_t player) const {
    return _catalog && int(GetOwnedIndices(player).size()) == _catalog->OwnableCount();
}

// On the server

void CoatWardrobeManager::Write(CoatOwnership entry) {
    if (const CoatOwnership* old = Find(entry.steamId))
        _entries.Set(size_t(old - &*_entries.begin()), entry);
    else
        _entries.Add(entry);
}

bool CoatWardrobeManager::ServerBuy(uint64_t player, int coat) {
    SERVER_ONLY(false);
    CoatOwnership entry = EntryOf(player);
    if (player == 0 || !_catalog || !Bit(coat) || !_catalog->At(coat) || entry.ownedMask & Bit(coat))
        return false;
    entry.ownedMask |= Bit(coat);
    Write(entry);
    if (OwnsEveryCoat(player)) Achievements::ServerGrant(player, "FULL_WARDROBE");
    return true;
}

bool CoatWardrobeManager::ServerEquip(uint64_t player, int coat) {
    SERVER_ONLY(false);
    CoatOwnership entry = EntryOf(player);
    coat = std::max(coat, -1);
    if (player == 0 || (coat >= 0 && !IsOwned(player, coat)) || entry.equipped == coat) return false;
    entry.equipped = coat;
    Write(entry);
    return true;
}

void CoatWardrobeManager::ServerDressNewcomers() {
    SERVER_ONLY();
    auto crew = GameManager::GetKnownPlayers();
    for (const PlayerController* newcomer : crew) {
        if (Find(newcomer->steamId)) continue;
        CoatOwnership entry = EntryOf(newcomer->steamId);
        auto wearers = [&](int coat) {
            return std::ranges::count_if(crew, [&](const PlayerController* other) {
                const CoatOwnership* worn = Find(other->steamId);
                return worn && worn->equipped == coat;
            });
        };
        std::vector<int> free = GetOwnedIndices(entry.steamId);
        if (!free.empty()) entry.equipped = std::ranges::min(free, {}, wearers);
        Write(entry);
    }
}

// Saved worlds

CoatSaveData CoatWardrobeManager::GetSaveData() const {
    CoatSaveData data;
    for (const CoatOwnership& entry : _entries) {
        CoatPlayerSaveEntry player{.steamId = entry.steamId};
        for (int i = 0; _catalog && i < _catalog->OwnableCount(); ++i)
            if (entry.ownedMask & Bit(i)) player.ownedCoatIds.push_back(_catalog->IdAt(i));
        if (_catalog) player.equippedCoatId = _catalog->IdAt(entry.equipped);
        data.players.push_back(player);
    }
    return data;
}

// Coats that are no longer in the catalog are gone; players who wore one are back in the first coat.
void CoatWardrobeManager::LoadSaveData(const CoatSaveData& data) {
    SERVER_ONLY();
    _entries.Clear();
    for (const CoatPlayerSaveEntry& player : data.players) {
        if (player.steamId == 0 || !_catalog || Find(player.steamId)) continue;
        CoatOwnership entry = EntryOf(player.steamId);
        for (const std::string& id : player.ownedCoatIds) entry.ownedMask |= Bit(_catalog->IndexOf(id));
        int worn = _catalog->IndexOf(player.equippedCoatId);
        if ((entry.ownedMask | _catalog->DefaultOwnedMask()) & Bit(worn)) entry.equipped = worn;
        _entries.Add(entry);
    }
    ServerDressNewcomers();
}
