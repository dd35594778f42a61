#include "game/items/RigidbodyFallProtection.h"

#include "engine/base/Log.h"

COMPONENT_CLASS(RigidbodyFallProtection) {}

bool RigidbodyFallProtection::HoldOffSettling() {
    NOT_BUILT("things that fall out of the world or are caught in terrain");
    return false;
}
