// A sweet for the crew to throw into the shredder. It flies well.
#pragma once

#include "game/player/items/HeldItem.h"

class HalloweenTreat : public HeldItem {
    COMPONENT(HalloweenTreat, HeldItem);

public:
    bool SavePersisted() const override { return false; }
    ItemPose ComputeHold(const HoldContext& context) override;
    Vector3 ModifyDropVelocity(Vector3 velocity) const override;

private:
    float throwForce = 6, upwardBias = 0.2f;
    Vector3 _lastAimDirection;
};
