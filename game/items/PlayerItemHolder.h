// A player's hands, pockets and hotbar.
#pragma once

#include "engine/objects/Component.h"
#include "game/items/HoldHand.h"

class PlayerItemHolder : public Component {
    COMPONENT(PlayerItemHolder, Component);

public:
    bool IsHandUsedByItem(HoldHand hand) const; // by the item in the hands, with one grip or two
};
