// Saves the world's items and hats, and restores them: those in the scene by their scene ids, others from their
// templates, and those that players were carrying to their owners.
#include "engine/base/Log.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/NetworkTemplates.h"
#include "engine/objects/GameObject.h"
#include "game/player/items/GroundItemSaveData.h"
#include "game/player/items/HatItem.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerHatWearer.h"
#include "game/save/SaveManager.h"
#include "game/save/SavePart.h"
#include "game/save/SavedObjects.h"

#include <map>
#include <set>

DESCRIBE_RECORD(ItemEntry, assetId, sceneId, position, rotation, wornBySteamId, pocketedBySteamId, pocketSlot,
                pocketHeld, leftBySteamId, keys, values)
DESCRIBE_RECORD(GroundItemSaveData, items)

namespace {
// Saving

struct Owner {
    uint64_t steamId = 0;
    Vector3 feet;
    int slot = 0;
    bool held = false;
};
using Owners = std::map<const HeldItem*, Owner>;

Owners FindOwners() {
    Owners owners;
    for (const NetworkItemSync::PendingSlot& pending : NetworkItemSync::ServerPendingPockets())
        if (pending.item && !pending.item->holder)
            owners[pending.item.Get()] = {pending.steamId, pending.item->transform.Position(), pending.slot,
                                          pending.held};
    for (const Ref<NetworkItemSync>& sync : NetworkItemSync::ServerSyncs()) {
        if (!sync) continue;
        auto add = [&](const HeldItem* item, int slot, bool held) {
            if (item) owners[item] = {sync->SteamId(), sync->OwnerFeet(), slot, held};
        };
        for (int slot = 0; slot < PlayerItemHolder::HotbarSlotCount; ++slot)
            add(sync->ServerPocketItem(slot), slot, false);
        add(sync->ServerHeldItem(), sync->ServerSelectedSlot(), true);
        add(sync->ServerStationItemNotHeld(), -1, false);
    }
    return owners;
}

ItemEntry EntryOf(const HeldItem& item, const Owners& owners) {
    const NetworkIdentity& identity = item.Identity();
    ItemEntry entry{.assetId = identity.AssetId(),
                    .sceneId = identity.SceneId(),
                    .position = item.transform.Position(),
                    .rotation = item.transform.Rotation(),
                    .leftBySteamId = NetworkItemSync::ServerLeaverOf(item)};
    if (auto owner = owners.find(&item); owner != owners.end()) {
        entry.position = owner->second.feet;
        entry.pocketedBySteamId = owner->second.steamId;
        entry.pocketSlot = owner->second.slot;
        entry.pocketHeld = owner->second.held;
    }
    HeldItem::SaveData data = item.GetItemSaveData();
    if (item.EverHeld() && identity.SceneId() != 0) data[SaveManager::EverHeldKey] = "1";
    for (auto& [key, value] : data) {
        entry.keys.push_back(key);
        entry.values.push_back(value);
    }
    return entry;
}

// Hats are always recreated from their templates, even if they were in the scene.
void AddHats(std::vector<ItemEntry>& entries) {
    for (const HatItem* hat : SavedObjects<HatItem>()) {
        const auto* identity = hat->gameObject.Get<NetworkIdentity>();
        if (!identity || hat->RemovedAtDayRollover()) continue;
        ItemEntry entry{.assetId = identity->AssetId(),
                        .position = hat->transform.Position(),
                        .rotation = hat->transform.Rotation()};
        if (const PlayerHatWearer* wearer = PlayerHatWearer::ServerWearerOf(*hat)) {
            entry.position = wearer->WearerPosition();
            entry.rotation = {};
            entry.wornBySteamId = wearer->SteamId();
        } else {
            entry.wornBySteamId = PlayerHatWearer::ServerAwaitedBy(*hat);
        }
        entries.push_back(entry);
    }
}

std::optional<GroundItemSaveData> CaptureItems() {
    GroundItemSaveData data;
    Owners owners = FindOwners();
    for (const HeldItem* item : SavedObjects<HeldItem>())
        if (item->SavePersisted() && item->NetId() != 0) data.items.push_back(EntryOf(*item, owners));
    AddHats(data.items);
    return data;
}

// Loading

// Things created at run time are recreated. Things in the scene that aren't in the save were used up.
void ClearAway(const GroundItemSaveData& data) {
    std::set<uint64_t> kept;
    for (const ItemEntry& entry : data.items) kept.insert(entry.sceneId);
    for (HeldItem* item : GameObject::FindAll<HeldItem>()) {
        uint64_t sceneId = item->Identity().SceneId();
        if (item->SavePersisted() && (sceneId == 0 || !kept.contains(sceneId))) Destroy(item->gameObject);
    }
    for (HatItem* hat : GameObject::FindAll<HatItem>())
        if (!hat->RemovedAtDayRollover()) Destroy(hat->gameObject);
}

void ApplyState(HeldItem& item, const ItemEntry& entry) {
    HeldItem::SaveData data;
    for (size_t i = 0; i < std::min(entry.keys.size(), entry.values.size()); ++i)
        data[entry.keys[i]] = entry.values[i];
    item.ServerRestoreEverHeld(data.erase(SaveManager::EverHeldKey) > 0);
    if (!data.empty()) item.ApplyItemSaveData(data);
    NetworkItemSync::ServerRestorePocket(entry.pocketedBySteamId, &item, entry.pocketSlot, entry.pocketHeld);
    NetworkItemSync::ServerNoteLeftBehind(entry.leftBySteamId, item);
}

void SpawnItem(const ItemEntry& entry) {
    const GameObject* original = NetworkTemplates::Find(entry.assetId);
    if (!original) return LogWarning("[SaveManager] unknown item assetId {}", entry.assetId);
    const HeldItem* kind = original->Get<HeldItem>();
    if (kind ? !kind->CanSavePersist() : !original->Get<HatItem>()) return;
    GameObject& object = Instantiate(*original, entry.position, entry.rotation);
    NetworkServer::Spawn(object);
    PlayerHatWearer::ServerRestoreWornHat(entry.wornBySteamId, object.Get<HatItem>());
    if (auto* item = object.Get<HeldItem>()) ApplyState(*item, entry);
}

void RestoreItems(const GroundItemSaveData* data) {
    if (!data) return;
    ClearAway(*data);
    std::map<uint64_t, HeldItem*> placed;
    for (HeldItem* item : GameObject::FindAll<HeldItem>()) placed[item->Identity().SceneId()] = item;
    for (const ItemEntry& entry : data->items) {
        auto found = entry.sceneId != 0 ? placed.find(entry.sceneId) : placed.end();
        if (found == placed.end()) {
            if (entry.sceneId != 0)
                LogWarning("[SaveManager] scene item {} in save but not in scene", entry.sceneId);
            SpawnItem(entry);
            continue;
        }
        // Untouched items stay where the scene has them, even if the scene has changed since.
        HeldItem& item = *found->second;
        bool wasHeld =
            std::find(entry.keys.begin(), entry.keys.end(), SaveManager::EverHeldKey) != entry.keys.end();
        if (wasHeld || item.EverHeld() || item.MovedWithoutHolding())
            item.ServerRecoverTo(entry.position, entry.rotation);
        ApplyState(item, entry);
    }
}

SavePart s_items(SaveMember::groundItems, &CaptureItems, &RestoreItems);
}
