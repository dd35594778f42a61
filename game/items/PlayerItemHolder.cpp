#include "game/items/PlayerItemHolder.h"

#include "engine/base/Log.h"

COMPONENT_CLASS(PlayerItemHolder) {}

bool PlayerItemHolder::IsHandUsedByItem(HoldHand) const {
    NOT_BUILT("items in hands");
    return false;
}
