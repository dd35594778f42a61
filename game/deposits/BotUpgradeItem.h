// Marks an item that robots learn from
#pragma once

#include "engine/math/Vector.h"
#include "engine/objects/Component.h"

class BotUpgradeItem : public Component {
    COMPONENT(BotUpgradeItem, Component);

public:
    int levels = 1;    // how many it is worth
    Color effectColor; // for the particles it then releases

protected:
    void Awake() override;
};
