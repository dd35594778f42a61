// Pieces that come to rest on a wheeled tower ride along. The server notices them; every peer then attaches them to its
// own copy of the tower.
#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/character/Mover.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/save/SaveManager.h"
#include "game/scaffold/PushableScaffold.h"

#include <algorithm>

// Pose and scaffold travel as a net id and a local pose, because the tower is a different object
// on each peer.
DESCRIBE_RECORD(CarriedPickup, scaffoldNetId, localPosition, localRotation)

namespace {
// Settled pickups can wait this long for a tower to take them, since the carry check runs at
// intervals and not every frame.
constexpr float PollInterval = 0.2f;               // seconds
constexpr float ProbeDown = 0.3f, ProbeUp = 0.05f; // metres beyond the pickup's box
// With the pickup's own middle and four corners added, one pickup costs at most 13 rays.
constexpr size_t MostColliderSamples = 8;

// The points below which a deck can hold the pickup: the middles of its parts, its own middle, and its corners.
std::vector<Vector2> SupportSamples(ResourcePickup& pickup, const Bounds& bounds) {
    std::vector<Vector2> samples;
    for (const Ref<Collider>& collider : pickup.Colliders())
        if (collider && collider->IsActive() && !collider->IsTrigger() &&
            samples.size() < MostColliderSamples) {
            // World boxes are used, so a part that is offset or turned within the pickup is still
            // probed where it really lies.
            Vector3 middle = collider->GetBounds().Center();
            samples.push_back({middle.x, middle.z});
        }
    samples.push_back({bounds.Center().x, bounds.Center().z});
    for (float x : {bounds.min.x, bounds.max.x})
        for (float z : {bounds.min.z, bounds.max.z}) samples.push_back({x, z});
    return samples;
}
}

void ResourcePickupManager::Update() {
    if (!IsServer()) return;
    // The timer restarts at 0 and drops the excess. With frames of 0.07 s it reaches 0.07, 0.14,
    // 0.21, so the third frame does the work and the extra 0.01 s is lost.
    _carryPollTimer += Time::Delta();
    if (_carryPollTimer < PollInterval) return;
    _carryPollTimer = 0;
    ServerUpdateCarry();
}

// Works through the pickups marked in _carryDirty and records those that stand on a tower. Entries
// of vanished pickups go first, before the early returns, so they are dropped even when nothing is
// dirty.
void ResourcePickupManager::ServerUpdateCarry() {
    // The ids are collected first so that _carried is not changed while it is being walked.
    std::vector<int> gone;
    for (const auto& [id, carried] : _carried)
        if (!GetPickup(id)) gone.push_back(id);
    for (int id : gone) _carried.Remove(id);

    const std::vector<PushableScaffold*>& towers = PushableScaffold::All();
    // These returns leave _carryDirty as it is, so the same pickups are tried again at the next
    // poll.
    if (_carryDirty.Empty() || towers.empty() || SaveManager::LoadInProgress()) return;
    uint32_t layers = 0;
    for (const PushableScaffold* tower : towers) {
        if (tower->NetId() == 0) return; // not spawned yet
        layers |= tower->CarryLayerMask();
    }
    // The whole set is taken out, so each pickup is examined once. One that stands on no tower is
    // not looked at again until something marks it anew.
    for (int id : std::exchange(_carryDirty, {})) {
        ResourcePickup* pickup = GetPickup(id);
        if (!pickup || id < 0 || _carried.Contains(id) || _settlers.Contains(id)) continue;
        // The cheap box test against the towers spares most pickups on the ground the rays of
        // FindSupportingScaffold.
        Bounds bounds = pickup->GetWorldBounds();
        if (std::ranges::none_of(towers, [&](auto* tower) { return tower->CarryBoxOverlaps(bounds); }))
            continue;
        const PushableScaffold* tower = FindSupportingScaffold(*pickup, layers);
        if (!tower) continue;
        const Transform& deck = tower->Body().transform;
        // The pose is stored relative to the deck, so it stays valid while the tower rolls. With
        // the deck turned by 90 degrees and the pickup by 120 about the same axis, the stored
        // rotation is 30.
        _carried.Set(id, {tower->NetId(), deck.ToLocalPoint(pickup->transform.Position()),
                          deck.Rotation().Inverse() * pickup->transform.Rotation()});
    }
}

// Pickups can rest on one another.
PushableScaffold* ResourcePickupManager::FindSupportingScaffold(ResourcePickup& pickup,
                                                                uint32_t layers) const {
    Bounds bounds = pickup.GetWorldBounds();
    for (Vector2 sample : SupportSamples(pickup, bounds)) {
        // The ray runs from just above the box to 0.3 m below it. For a box from 1.0 to 1.4 m it
        // starts at 1.45, is 0.75 long and ends at 0.7. Other pickups are filtered out, so a piece
        // lying on another can still find the deck.
        RaycastHit below;
        bool hits = Physics::Raycast(
            {sample.x, bounds.max.y + ProbeUp, sample.y}, {0, -1, 0}, below,
            bounds.Size().y + ProbeUp + ProbeDown, layers, Physics::Triggers::Ignore,
            [](const RaycastHit& hit) { return !hit.collider->gameObject.GetInParents<ResourcePickup>(); });
        if (!hits) continue;
        if (auto* tower = below.collider->gameObject.GetInParents<PushableScaffold>()) return tower;
    }
    return nullptr;
}

void ResourcePickupManager::OnCarriedChanged(SyncChange change, const int& id, const CarriedPickup&,
                                             const CarriedPickup&) {
    auto letGo = [&](ResourcePickup* pickup) {
        if (pickup && pickup->gameObject.GetInParents<PushableScaffold>())
            pickup->transform.SetParent(&transform);
    };
    // A clear names no single id, so all pickups are walked and letGo picks out those that hang
    // under a scaffold.
    if (change == SyncChange::Clear)
        for (const auto& [each, pickup] : _pickups) letGo(pickup.Get());
    else if (change == SyncChange::Remove)
        letGo(GetPickup(id));
    else
        ApplyCarry(id);
}

// The id must have an entry in _carried. A peer that lacks the pickup does nothing.
void ResourcePickupManager::ApplyCarry(int id) {
    ResourcePickup* pickup = GetPickup(id);
    if (!pickup) return;
    const CarriedPickup& carried = *_carried.Find(id);
    const PushableScaffold* tower = PushableScaffold::Find(carried.scaffoldNetId);
    if (!tower)
        return LogError(
            "[ResourcePickupManager] Pickup {} is riding scaffold netId {}, not found on this client", id,
            carried.scaffoldNetId);
    pickup->transform.SetParent(&tower->Body().transform, false);
    pickup->transform.SetLocalPose(carried.localPosition, carried.localRotation);
}
