// Where drones drop buckets into a machine below. One drone at a time reserves it; the others wait. While nobody has
// signed in there, buckets stand side by side, and drones bring no more than there is room for.
#pragma once

#include "engine/math/Vector.h"
#include "engine/objects/Component.h"
#include "engine/objects/Listed.h"

#include <vector>

class DeliveryDrone;

class DepositDropPoint : public Component, public Listed<DepositDropPoint> {
    COMPONENT(DepositDropPoint, Component);

public:
    std::vector<Vector3> FreePlaces() const; // to drop a bucket above

    // On the server
    Ref<DeliveryDrone> owner;
    double claimedAt = 0; // when the owner was last on its way here

protected:
    void OnEnable() override;
    void OnDisable() override;

private:
    std::vector<Vector3> places{{}}; // in its own space
};
