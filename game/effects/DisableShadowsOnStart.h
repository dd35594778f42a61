// Switches off a light's shadows, whatever its template says.
#pragma once

#include "engine/objects/Component.h"

class DisableShadowsOnStart : public Component {
    COMPONENT(DisableShadowsOnStart, Component);

protected:
    void Start() override;
};
