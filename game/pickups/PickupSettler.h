// The body of a pickup that lost what it rested on. It carries the pickup down, and is removed when both are at rest
// again.
#pragma once

#include "game/pickups/PhysicsPickup.h"

class PickupSettler : public PhysicsPickup {
    COMPONENT(PickupSettler, PhysicsPickup);

public:
    // On the server: before and after it is spawned.
    void SetData(int pickupId);
    void Init() { Attach(); }

protected:
    void OnClientStart() override;
    void ServerPhysicsStep() override;
    int AllocatePickupId() override { return _pickupId; }
    void FreezeLocal(Vector3 position, Quaternion rotation, int pickupId) override;
    void OnFreezeComplete(int pickupId) override;

private:
    void Attach();
    bool Carries() const; // nobody has taken the pickup since

    Sync<int> _pickupId{this, -1};
};
