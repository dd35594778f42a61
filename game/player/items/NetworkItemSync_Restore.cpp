// Items in a loaded world that belong in somebody's pockets. They are where their owner last stood until the owner
// joins. Things that players dropped by leaving are free for anyone to take: returning players are only led to them.
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/player/Player.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/session/SessionOrder.h"

static PeerLocal<std::vector<NetworkItemSync::PendingSlot>> s_pending;
static PeerLocal<std::vector<std::pair<uint64_t, Ref<HeldItem>>>> s_leftBehind; // with the player who left it
static SessionHook s_forgetPockets(SessionStep::ServerStop, "NetworkItemSync",
                                   &NetworkItemSync::ServerClearPendingPockets);

void NetworkItemSync::ServerRestorePocket(uint64_t steamId, HeldItem* item, int slot, bool held) {
    if (steamId != 0 && NetworkServer::IsActive() && item) s_pending->push_back({item, slot, held, steamId});
}

std::span<const NetworkItemSync::PendingSlot> NetworkItemSync::ServerPendingPockets() { return *s_pending; }

void NetworkItemSync::ServerClearPendingPockets() {
    s_pending->clear();
    s_leftBehind->clear();
}

// Whoever it was waiting for, it now belongs to this player.
void NetworkItemSync::ServerTakeOver(HeldItem& item) {
    std::erase_if(*s_pending, [&](auto& each) { return each.item == &item; });
    if (item.Owner() != Owner()) NetworkServer::SetOwner(item.gameObject, Owner());
}

void NetworkItemSync::ServerEmptyAllPockets() {
    ServerClearPendingPockets();
    for (const Ref<NetworkItemSync>& sync : std::vector(ServerSyncs().begin(), ServerSyncs().end()))
        if (sync) sync->ServerEmptyPockets();
}

// Players whose hands were empty had an empty slot selected; all others still hold what they held.
void NetworkItemSync::ServerSelectSlotBeside(std::span<const PendingSlot> items) {
    auto isNeeded = [&](int slot) {
        return std::ranges::any_of(items, [&](const PendingSlot& each) { return each.slot == slot; });
    };
    if (ServerSlot(syncedHeldItemNetId) != 0 || !isNeeded(syncedSelectedSlot)) return;
    for (int slot = 0; slot < syncedSlotCount; ++slot)
        if (!isNeeded(slot) && ServerSlot(GetSlot(slot)) == 0) return ServerSelectEmptySlot(slot);
}

void NetworkItemSync::TryClaimRestoredPockets() {
    uint64_t owner = SteamId();
    if (owner == 0 || s_pending->empty()) return;
    std::vector<PendingSlot> mine;
    for (const PendingSlot& pending : *s_pending)
        if (pending.steamId == owner && pending.item) mine.push_back(pending);
    const Player* player = itemHolder->GetPlayer();
    bool needsHands = std::any_of(mine.begin(), mine.end(), [](auto& each) { return each.held; });
    if (needsHands && player && !player->ServerAwakeAfterSpawn()) return;

    std::erase_if(*s_pending, [&](auto& each) { return each.steamId == owner; });
    if (!needsHands) ServerSelectSlotBeside(mine);
    for (const PendingSlot& each : mine)
        if (each.held && !ServerPutInHands(each.item.Get(), each.slot))
            ServerPutInPocket(each.item.Get(), each.slot);
    for (const PendingSlot& each : mine)
        if (!each.held) ServerPutInPocket(each.item.Get(), each.slot);
}

void NetworkItemSync::ServerNoteLeftBehind() {
    for (HeldItem* item : GameObject::FindAll<HeldItem>()) // living things go their own way
        if (item->holder == itemHolder && item->SavePersisted()) ServerNoteLeftBehind(SteamId(), *item);
    for (const Ref<HeldItem>& item : _ledTo) // a player who leaves again hasn't been there yet
        if (item) ServerNoteLeftBehind(SteamId(), *item);
}

void NetworkItemSync::ServerNoteLeftBehind(uint64_t leaver, HeldItem& item) {
    std::erase_if(*s_leftBehind, [&](const auto& each) { return each.second == &item; });
    if (leaver != 0) s_leftBehind->emplace_back(leaver, item);
}

uint64_t NetworkItemSync::ServerLeaverOf(const HeldItem& item) {
    auto note = std::ranges::find_if(*s_leftBehind, [&](const auto& each) { return each.second == &item; });
    return note == s_leftBehind->end() || item.holder ? 0 : note->first;
}

void NetworkItemSync::ServerLeadBack() {
    std::erase_if(_ledTo, [](const Ref<HeldItem>& item) { return !item || item->holder; });
    uint64_t owner = SteamId();
    Player* player = itemHolder->GetPlayer();
    if (owner == 0 || s_leftBehind->empty() || !player->ServerAwakeAfterSpawn()) return;
    std::erase_if(*s_leftBehind, [&](const auto& each) {
        const auto& [leaver, item] = each;
        if (leaver == owner && item && !item->holder) {
            player->ServerLeadToLost(*item);
            _ledTo.push_back(item);
        }
        return leaver == owner;
    });
}
