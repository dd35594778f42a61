/*
 * Keeps the table of pickups by id and converts sizes to units. Register adds a piece on each
 * peer; on the server, Claim hands it to a taker and Collect destroys it everywhere, and both go
 * through Untrack, so that a piece leaves the table in one way. Searches read the same table and
 * change nothing in it themselves.
 */
#include "game/pickups/ResourcePickupManager.h"

#include "engine/math/Scalar.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/pickups/IShellPieces.h"
#include "game/pickups/PickupSettler.h"
#include "game/pickups/ResourcePickup.h"

#include <algorithm>

DESCRIBE_RECORD(PickupVisual, type, visual)

COMPONENT_CLASS(ResourcePickupManager) {
    FIELDS(shellAreaToUnits, fleshVolumeToUnits, visualTemplates);
    PRIVATE_FIELDS(settlerTemplate, maxActiveSettlers, useStoredShellGeometry);
    RPC(RpcRemove);
    RPC(RpcClearPickups);
    TARGET(TargetSetExpectedPickupCount);
    TARGET(TargetSpawnPickup);
}

void ResourcePickupManager::Awake() {
    // The first manager stays; a later one removes itself.
    if (*s_instance) return Destroy(gameObject);
    *s_instance = this;
}

// What pieces are worth

int ResourcePickupManager::AreaToUnits(float area) const {
    // With 50 units per area, 0.5 gives 25, and 0.005 would round to 0 but still counts as 1.
    return std::max(1, RoundToInt(area * shellAreaToUnits));
}

int ResourcePickupManager::VolumeToUnits(float volume) const {
    return std::max(1, RoundToInt(volume * fleshVolumeToUnits));
}

float ResourcePickupManager::UnitsToVolume(int units) const {
    // The lower limit avoids a division by zero.
    return float(units) / std::max(fleshVolumeToUnits, 0.0001f);
}

// The registry

void ResourcePickupManager::Register(int id, ResourcePickup& pickup, ResourceType type, int sourceId) {
    _pickups[id] = pickup;
    pickup.Id = id;
    pickup.Type = type;
    pickup.SourceId = sourceId;
    // On a client, the carry data can be there before the pickup, and is applied now. On the
    // server, a new piece is marked to be checked for a tower beneath it.
    if (_carried.Contains(id))
        ApplyCarry(id);
    else if (IsServer())
        _carryDirty.Add(id);
}

ResourcePickup* ResourcePickupManager::GetPickup(int id) const {
    const Ref<ResourcePickup>* pickup = _pickups.Find(id);
    return pickup ? pickup->Get() : nullptr;
}

int ResourcePickupManager::NextId() {
    SERVER_ONLY(0);
    return _nextId++;
}

int ResourcePickupManager::Claim(int id) {
    SERVER_ONLY(-1);
    // The first claim erases the id, so a second one ends here with -1.
    if (!_pickups.Contains(id)) return -1;
    ResourcePickup* pickup = GetPickup(id);
    Untrack(id);
    // An id whose object has already gone is still claimed, but is worth 0.
    return pickup ? pickup->Units : 0;
}

void ResourcePickupManager::Untrack(int id) {
    // Marked rather than erased, so that a joiner remembers that the piece it has yet to make was
    // taken.
    if (Waiting* waiting = FindWaiting(id)) waiting->gone = true;
    // A falling body must not take it along.
    if (ResourcePickup* pickup = GetPickup(id)) pickup->transform.SetParent(&transform);
    _pickups.Erase(id);
}

bool ResourcePickupManager::Collect(int id) {
    SERVER_ONLY(false);
    if (!_pickups.Contains(id)) return false;
    RemoveLocal(id);
    Send<&ResourcePickupManager::RpcRemove>(id);
    return true;
}

void ResourcePickupManager::RpcRemove(int id) {
    if (!IsServer()) RemoveLocal(id);
}

void ResourcePickupManager::RemoveLocal(int id) {
    // Looked up first, because Untrack erases the entry.
    ResourcePickup* pickup = GetPickup(id);
    Untrack(id);
    if (pickup) Destroy(pickup->gameObject);
}

// Searches

// The nearest come first, and the latest of equally near ones: filters can be expensive.
ResourcePickup* ResourcePickupManager::ServerFindNearest(Vector3 position, float radius,
                                                         std::optional<ResourceType> type,
                                                         const Filter& accept) {
    SERVER_ONLY(nullptr);
    struct Candidate {
        float distance; // squared
        int id;
        // The standard heap puts the greatest in front, hence the reversed distance; of two
        // equally near pieces, id 8 comes before id 5.
        bool operator<(const Candidate& other) const { // in heap order: the nearest is the greatest
            return distance != other.distance ? distance > other.distance : id < other.id;
        }
    };
    std::vector<Candidate> candidates;
    for (const auto& [id, pickup] : _pickups) {
        if (!pickup || id < 0 || (type && pickup->Type != *type)) continue;
        float distance = (pickup->transform.Position() - position).SqrLength();
        if (distance <= radius * radius) candidates.push_back({distance, id});
    }
    // A heap puts in order only as many candidates as the filter turns down, where a sort would
    // order them all.
    std::make_heap(candidates.begin(), candidates.end());
    while (!candidates.empty()) {
        std::pop_heap(candidates.begin(), candidates.end());
        // Looked up again by id, since a filter call may have removed pieces in the meantime.
        ResourcePickup* nearest = GetPickup(candidates.back().id);
        candidates.pop_back();
        if (nearest && (!accept || accept(*nearest))) return nearest;
    }
    return nullptr;
}

float ResourcePickupManager::ServerShellFractionOnEgg() const {
    SERVER_ONLY(-1);
    auto* shell = GameObject::Find<IShellPieces>();
    // A scene without a shell gives the same -1 as a fraction that isn't known yet.
    return shell ? shell->ServerFractionOnEgg() : -1;
}
