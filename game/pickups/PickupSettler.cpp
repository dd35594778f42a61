/*
 * Lets an existing pickup fall and rest again under its old id. The pickup serves as the visual,
 * so FreezeLocal only puts it back under the manager instead of making and registering a new one.
 */
#include "game/pickups/PickupSettler.h"

#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"

COMPONENT_CLASS(PickupSettler) {}

void PickupSettler::SetData(int pickupId) {
    SERVER_ONLY();
    _pickupId = pickupId;
}

void PickupSettler::OnClientStart() {
    // A host attaches through Init instead.
    if (!IsServer()) Attach();
}

void PickupSettler::Attach() {
    ResourcePickupManager* manager = ResourcePickupManager::Instance();
    // Null on a client that hasn't made the pickup yet; FreezeLocal then corrects the pose it is
    // waiting with.
    if (ResourcePickup* pickup = manager ? manager->GetPickup(_pickupId) : nullptr)
        SetVisual(pickup->gameObject);
}

// Untrack puts a taken pickup under the manager, which ends this.
bool PickupSettler::Carries() const { return _visualGO && _visualGO->transform.Parent() == &transform; }

void PickupSettler::ServerPhysicsStep() {
    if (!Carries()) Destroy(gameObject);
}

void PickupSettler::FreezeLocal(Vector3 position, Quaternion rotation, int pickupId) {
    ResourcePickupManager* manager = ResourcePickupManager::Instance();
    if (!manager) return;
    if (Carries()) {
        transform.SetPose(position, rotation);
        _visualGO->transform.SetParent(&manager->transform);
    } else if (ResourcePickup* pickup = manager->GetPickup(pickupId)) {
        pickup->transform.SetPose(position, rotation);
    } else {
        manager->OverridePendingPose(pickupId, position, rotation);
    }
}

void PickupSettler::OnFreezeComplete(int pickupId) {
    if (ResourcePickupManager* manager = ResourcePickupManager::Instance())
        manager->OnSettlerFinished(pickupId);
}
