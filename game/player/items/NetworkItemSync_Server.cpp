// What all other code on the server uses to change players' hands and pockets.
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/HotbarSlots.h"
#include "game/player/items/NetworkItemSync.h"

static PeerLocal<std::vector<Ref<NetworkItemSync>>> s_serverSyncs;

std::span<const Ref<NetworkItemSync>> NetworkItemSync::ServerSyncs() { return *s_serverSyncs; }

void NetworkItemSync::OnServerStart() {
    s_serverSyncs->emplace_back(this);
    _places.fill(OwnerFeet());
}

void NetworkItemSync::OnServerStop() {
    std::erase_if(*s_serverSyncs, [&](const auto& each) { return !each || each == this; });
    HeldItem* item = ServerItem(syncedHeldItemNetId);
    if (item && item->holder == itemHolder) item->ServerReleaseToWorld();
    syncedHeldItemNetId = 0;
}

uint64_t NetworkItemSync::SteamId() const {
    const Player* player = itemHolder ? itemHolder->GetPlayer() : nullptr;
    return player && player->playerController ? player->playerController->steamId.Get() : 0;
}

Vector3 NetworkItemSync::OwnerFeet() const {
    const Player* player = itemHolder ? itemHolder->GetPlayer() : nullptr;
    return player ? player->WorldPosition() : transform.Position();
}

void NetworkItemSync::ServerNotePlace() {
    constexpr double Interval = 0.25;
    if (Time::Unscaled() < _placeNotedAt + Interval) return;
    _placeNotedAt = Time::Unscaled();
    _places[_nextPlace++ % _places.size()] = OwnerFeet();
}

float NetworkItemSync::ServerCameLately() const {
    Vector3 now = OwnerFeet();
    float way = 0;
    for (Vector3 before : _places) way = Max(way, Distance(before, now));
    return way;
}

uint32_t NetworkItemSync::ServerSlot(uint32_t netId) const {
    const HeldItem* item = ServerItem(netId);
    return item && item->holder == itemHolder ? netId : 0;
}

PlayerItemHolder::Slots NetworkItemSync::ServerSlotItems() const {
    PlayerItemHolder::Slots items;
    for (int i = 0; i < PlayerItemHolder::SlotCount; ++i)
        if (i != syncedSelectedSlot) items[size_t(i)] = ServerItem(ServerSlot(GetSlot(i)));
    return items;
}

void NetworkItemSync::ServerApply(uint32_t handNetId, const PlayerItemHolder::Slots& slots, int selected,
                                  bool takeMissing) {
    itemHolder->ApplySlotsLocal(ServerItem(handNetId), slots, selected, takeMissing);
}

// Giving and taking

void NetworkItemSync::ServerGiveItem(HeldItem* item) {
    SERVER_ONLY();
    if (!item) return;
    if (!item->holder) itemHolder->PickUp(*item);
    ServerTakeOver(*item);
    syncedHeldItemNetId = item->NetId();
    Send<&NetworkItemSync::RpcGiveItem>(item->NetId());
}

void NetworkItemSync::ServerTakeItem(HeldItem* item) {
    SERVER_ONLY();
    if (!item) return;
    if (item->NetId() == syncedHeldItemNetId) return ServerClearHeldItem();
    if (int slot = ServerPocketSlotOf(*item); slot >= 0) SetSlot(slot, 0);
    item->ServerReleaseToWorld();
}

void NetworkItemSync::ServerClearHeldItem() {
    SERVER_ONLY();
    uint32_t held = syncedHeldItemNetId;
    if (held == 0) return;
    syncedHeldItemNetId = 0;
    if (HeldItem* item = ServerItem(held)) itemHolder->ReleaseItemLocal(*item);
    Send<&NetworkItemSync::RpcForceDropHeldItem>(held);
}

int NetworkItemSync::ServerPocketSlotOf(const HeldItem& item) const {
    for (int slot = 0; slot < PlayerItemHolder::SlotCount; ++slot)
        if (slot != syncedSelectedSlot && GetSlot(slot) == item.NetId()) return slot;
    return -1;
}

int NetworkItemSync::ServerFreeSlot(int preferred) const {
    auto isFree = [&](int slot) {
        return slot >= 0 && slot < syncedSlotCount && slot != syncedSelectedSlot &&
               ServerSlot(GetSlot(slot)) == 0;
    };
    if (isFree(preferred)) return preferred;
    for (int slot = 0; slot < syncedSlotCount; ++slot)
        if (isFree(slot)) return slot;
    return -1;
}

static bool CanGive(const HeldItem* item) { return item && item->IsFree() && !item->IsBroken(); }

bool NetworkItemSync::ServerPutInPocket(HeldItem* item, int preferredSlot) {
    SERVER_ONLY(false);
    int slot = CanGive(item) ? ServerFreeSlot(preferredSlot) : -1;
    if (slot < 0) return false;
    item->PickUp(*itemHolder);
    ServerTakeOver(*item);
    PlayerItemHolder::Slots slots = ServerSlotItems();
    slots[size_t(slot)] = item;
    ServerApply(ServerSlot(syncedHeldItemNetId), slots, syncedSelectedSlot, true);
    SetSlot(slot, item->NetId());
    ServerBroadcastSlots(true);
    return true;
}

bool NetworkItemSync::ServerPutInHands(HeldItem* item, int slot) {
    SERVER_ONLY(false);
    const Player* player = itemHolder->GetPlayer();
    if (!CanGive(item) || !item->CanPocket() || ServerSlot(syncedHeldItemNetId) != 0) return false;
    if (player && player->CurrentStation()) return false;
    if (slot >= 0 && slot < syncedSlotCount && slot != syncedSelectedSlot && ServerSlot(GetSlot(slot)) == 0)
        ServerSelectEmptySlot(slot);
    ServerGiveItem(item);
    return true;
}

void NetworkItemSync::ServerSelectEmptySlot(int slot) {
    SetSlot(slot, 0);
    syncedSelectedSlot = uint8_t(slot);
    ServerApply(0, ServerSlotItems(), slot, false);
    ServerBroadcastSlots(true);
}

bool NetworkItemSync::ServerAddSlot() {
    SERVER_ONLY(false);
    if (!HotbarSlots::ServerAddSlot(SteamId())) return false;
    syncedSlotCount = uint8_t(HotbarSlots::Get(SteamId()));
    return true;
}

// Releasing everything

void NetworkItemSync::ServerEmptyPockets() {
    SERVER_ONLY();
    for (int slot = 0; slot < PlayerItemHolder::SlotCount; ++slot) {
        HeldItem* item = ServerItem(GetSlot(slot));
        SetSlot(slot, 0);
        if (item && item->holder == itemHolder) item->ServerReleaseToWorld();
    }
}

void NetworkItemSync::ServerReleaseAll() {
    SERVER_ONLY();
    ServerEmptyPockets();
    HeldItem* item = ServerItem(syncedHeldItemNetId);
    syncedHeldItemNetId = 0;
    if (item && item->holder == itemHolder) item->ServerReleaseToWorld();
}

void NetworkItemSync::ServerReleaseAll(Connection& leaver) {
    for (NetworkIdentity* identity : std::vector(leaver.Owned())) {
        auto* sync = identity->gameObject.Get<NetworkItemSync>();
        if (!sync) continue;
        sync->ServerNoteLeftBehind();
        sync->ServerReleaseAll();
    }
    for (NetworkIdentity* identity : std::vector(leaver.Owned())) { // things still falling
        auto* item = identity->gameObject.Get<HeldItem>();
        if (!item || item->holder) continue;
        item->ServerGiveToHost();
        item->ServerEnsureNetworkTransform();
    }
}

// Every frame: forgets destroyed items, and adds pockets that the player has unlocked.
void NetworkItemSync::ServerKeepSlots() {
    for (int slot = 0; slot < PlayerItemHolder::SlotCount; ++slot)
        if (uint32_t id = GetSlot(slot); id != 0 && !NetworkServer::Find(id)) SetSlot(slot, 0);
    if (uint32_t id = syncedHeldItemNetId; id != 0 && !NetworkServer::Find(id)) syncedHeldItemNetId = 0;

    if (uint64_t player = SteamId(); player != 0) {
        int count = HotbarSlots::Get(player), before = syncedSlotCount;
        if (count != before) syncedSlotCount = uint8_t(count);
        if (count < before) ServerFitToSlotCount();
    }
    TryClaimRestoredPockets();
    ServerLeadBack();
}

void NetworkItemSync::ServerFitToSlotCount() {
    auto release = [&](uint32_t id) {
        HeldItem* item = ServerItem(id);
        if (item && item->holder == itemHolder) item->ServerReleaseToWorld();
    };
    int count = syncedSlotCount, selected = syncedSelectedSlot;
    for (int slot = count; slot < PlayerItemHolder::HotbarSlotCount; ++slot) {
        if (slot == selected) continue;
        uint32_t id = GetSlot(slot);
        SetSlot(slot, 0);
        release(id);
    }
    if (selected >= count) {
        uint32_t held = syncedHeldItemNetId;
        syncedHeldItemNetId = 0;
        release(held);
        int free = 0;
        while (free < count && ServerSlot(GetSlot(free)) != 0) ++free;
        if (free == count) {
            free = 0;
            uint32_t id = GetSlot(0);
            SetSlot(0, 0);
            release(id);
        }
        syncedSelectedSlot = uint8_t(free);
    }
    ServerApply(ServerSlot(syncedHeldItemNetId), ServerSlotItems(), syncedSelectedSlot, false);
    ServerBroadcastSlots(true);
}

// For saving

HeldItem* NetworkItemSync::ServerPocketItem(int slot) const {
    return slot == syncedSelectedSlot ? nullptr : ServerItem(ServerSlot(GetSlot(slot)));
}

HeldItem* NetworkItemSync::ServerHeldItem() const {
    HeldItem* item = ServerItem(ServerSlot(syncedHeldItemNetId));
    if (!item) item = ServerItem(ServerSlot(GetSlot(PlayerItemHolder::StationSlot)));
    return item && item->CanPocket() ? item : nullptr;
}

HeldItem* NetworkItemSync::ServerStationItemNotHeld() const {
    HeldItem* item = ServerItem(ServerSlot(GetSlot(PlayerItemHolder::StationSlot)));
    return item == ServerHeldItem() ? nullptr : item;
}
