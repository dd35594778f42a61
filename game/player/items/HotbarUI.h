// The hotbar on the screen, with as many slots as the local player has unlocked.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <vector>

class HotbarSlotUI;

class HotbarUI : public Component {
    COMPONENT(HotbarUI, Component);

protected:
    void Awake() override;
    void LateUpdate() override;

private:
    std::vector<Ref<HotbarSlotUI>> _slots;
    int _shown = -1;
};
