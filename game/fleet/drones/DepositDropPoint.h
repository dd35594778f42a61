// Where drones let buckets fall, into a machine below. One drone at a time reserves it; the others wait.
// While nobody has signed in there, buckets stand side by side, and no more come than have room.
#pragma once

#include "engine/math/Vector.h"
#include "engine/objects/Component.h"

#include <vector>

class DeliveryDrone;

class DepositDropPoint : public Component {
    COMPONENT(DepositDropPoint, Component);

public:
    static const std::vector<DepositDropPoint*>& All(); // in the order in which they were enabled

    std::vector<Vector3> FreePlaces() const; // to let go above

    // On the server
    Ref<DeliveryDrone> owner;
    double claimedAt = 0; // when the owner was last on its way here

protected:
    void OnEnable() override;
    void OnDisable() override;

private:
    std::vector<Vector3> places{{}}; // seen from it
};
