// On an item that robots learn from.
#pragma once

#include "engine/math/Vector.h"
#include "engine/objects/Component.h"

class BotUpgradeItem : public Component {
    COMPONENT(BotUpgradeItem, Component);

public:
    int levels = 1;    // that it is worth
    Color effectColor; // of what then flies about

protected:
    void Awake() override;
};
