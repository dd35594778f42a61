// Switches the interface's input off while nothing is drawn that it could refer to, as in a window that is being
// minimized.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class InputModule;

class UIInputScreenGuard : public Component {
    COMPONENT(UIInputScreenGuard, Component);

public:
    Ref<InputModule> module;

protected:
    void Awake() override;
    void Update() override;
};
