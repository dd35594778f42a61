// An object only for those who play with Steam, or only for those who play without it.
#pragma once

#include "engine/objects/Component.h"

class ShownWithSteam : public Component {
    COMPONENT(ShownWithSteam, Component);

public:
    bool reversed = false; // shown without it

protected:
    void Awake() override;
};
