// Where drones let buckets fall, into a machine below. One drone at a time reserves it; the others wait.
#pragma once

#include "engine/objects/Component.h"

#include <vector>

class DeliveryDrone;

class DepositDropPoint : public Component {
    COMPONENT(DepositDropPoint, Component);

public:
    static const std::vector<DepositDropPoint*>& All(); // in the order in which they were enabled

    // On the server
    Ref<DeliveryDrone> owner;
    double claimedAt = 0; // when the owner was last on its way here

protected:
    void OnEnable() override;
    void OnDisable() override;
};
