// A ball that flies farther than other things, toward where its holder looks.
#pragma once

#include "game/player/items/HeldItem.h"

class Basketball : public HeldItem {
    COMPONENT(Basketball, HeldItem);

public:
    uint64_t LastThrowerSteamId() const { return _lastThrowerSteamId; } // on the server; 0: nobody yet

    void OnPickUp() override;
    Vector3 ModifyDropVelocity(Vector3 velocity) const override;
    ItemPose ComputeHold(const HoldContext& context) override;

private:
    float throwForce = 8;    // metres a second
    float upwardBias = 0.2f; // above where the holder looks

    Vector3 lastAimDirection;
    uint64_t _lastThrowerSteamId = 0;
};
