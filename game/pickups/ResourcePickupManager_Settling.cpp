/*
 * Lets pickups fall when what they rest on is taken away. The two public queries differ in the
 * shape they test and share Unsupport, which queues the pickups concerned, and ServeQueue hands
 * them to settlers as far as slots are free. Each finished settler frees its slot and serves the
 * queue again, so a large collapse works itself off in batches. Settled pickups are marked in
 * _carryDirty, where the carry check finds them.
 */
#include "engine/math/Matrix.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Rigidbody.h"
#include "game/pickups/PickupSettler.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"

#include <algorithm>

void ResourcePickupManager::UnsupportPickupsNear(Vector3 center, float radius) {
    Unsupport([&](const Bounds& bounds) {
        // Measured to the nearest point of the box, so a centre inside it has distance 0. With
        // radius 1 and a box 0.8 away, 0.64 is within 1.
        return (bounds.ClosestPoint(center) - center).SqrLength() <= radius * radius;
    });
}

void ResourcePickupManager::UnsupportPickupsInBox(Vector3 center, Vector3 halfExtents,
                                                  Quaternion orientation) {
    const Vector3 right = orientation.Right(), up = orientation.Up(), forward = orientation.Forward();
    Unsupport([&](const Bounds& bounds) {
        Vector3 away = bounds.Center() - center, extents = bounds.Extents();
        auto reaches = [&](Vector3 axis, float halfExtent) {
            // This is half the pickup's box as seen along the axis. For half extents of 0.2 and an
            // axis at 45 degrees between x and y it is about 0.28. The boxes overlap on the axis
            // if their middles are no further apart than both halves together.
            float reach = Abs(axis.x) * extents.x + Abs(axis.y) * extents.y + Abs(axis.z) * extents.z;
            return Abs(Dot(away, axis)) <= halfExtent + reach;
        };
        return reaches(right, halfExtents.x) && reaches(up, halfExtents.y) && reaches(forward, halfExtents.z);
    });
}

// Does nothing except on an active server that has a settler template.
void ResourcePickupManager::Unsupport(const std::function<bool(const Bounds&)>& concerns) {
    if (!NetworkServer::IsActive() || !_settlerTemplate) return;
    for (const auto& [id, pickup] : _pickups) {
        if (!pickup || id < 0 || !concerns(pickup->GetWorldBounds())) continue;
        if (pickup->gameObject.GetInParents<Rigidbody>()) continue; // it is already falling, or carried
        _pendingSettle.Add(id);
    }
    ServeQueue();
}

bool ResourcePickupManager::HasFreeSettler() {
    for (const auto& [id, settler] : _settlers)
        if (!settler) _settlers.Erase(id);
    return int(_settlers.Size()) < _maxActiveSettlers;
}

// The lowest fall first, and with them whatever others rest on.
void ResourcePickupManager::ServeQueue() {
    // The queue is rebuilt from current heights each time, which also drops pickups that were
    // taken or have a body by now. Equal heights go by id.
    std::vector<std::pair<float, int>> queue;
    for (int id : _pendingSettle) {
        ResourcePickup* pickup = GetPickup(id);
        if (pickup && !pickup->gameObject.GetInParents<Rigidbody>())
            queue.emplace_back(pickup->transform.Position().y, id);
    }
    std::sort(queue.begin(), queue.end());
    // Emptied first, so that just the ones left without a slot go back in.
    _pendingSettle.Clear();
    for (auto [height, id] : queue) {
        if (HasFreeSettler())
            SpawnSettler(*GetPickup(id));
        else
            _pendingSettle.Add(id);
    }
}

void ResourcePickupManager::SpawnSettler(ResourcePickup& pickup) {
    GameObject& object =
        Instantiate(_settlerTemplate->gameObject, pickup.transform.Position(), pickup.transform.Rotation());
    auto& settler = *object.Get<PickupSettler>();
    _settlers[pickup.Id] = settler;
    // The settler is given its pickup's id before it is spawned on the network, and Init follows
    // the spawn. Keep this order.
    settler.SetData(pickup.Id);
    NetworkServer::Spawn(object);
    settler.Init();
}

void ResourcePickupManager::OnSettlerFinished(int pickupId) {
    SERVER_ONLY();
    // Erased before the rest, because ServeQueue needs the free slot and the carry check skips ids
    // that still have a settler.
    _settlers.Erase(pickupId);
    _carryDirty.Add(pickupId);
    if (!_pendingSettle.Empty()) ServeQueue();
}

// The queue has to go along with the settlers, or a later ServeQueue would start on leftovers.
void ResourcePickupManager::StopSettling() {
    _pendingSettle.Clear();
    for (const auto& [id, settler] : _settlers)
        if (settler) Destroy(settler->gameObject);
    _settlers.Clear();
}
