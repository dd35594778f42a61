#include "game/events/treats/HalloweenTreat.h"

COMPONENT_CLASS(HalloweenTreat) { FIELDS(throwForce, upwardBias); }

ItemPose HalloweenTreat::ComputeHold(const HoldContext& context) {
    _lastAimDirection = context.aimDirection;
    return Super::ComputeHold(context);
}

Vector3 HalloweenTreat::ModifyDropVelocity(Vector3 velocity) const {
    return velocity + (_lastAimDirection + Vector3(0, upwardBias, 0)).Normalized() * throwForce;
}
