// Keeps loose things from being lost: below the floor, or inside terrain that closed over them.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Event.h"

class RigidbodyFallProtection : public Component {
    COMPONENT(RigidbodyFallProtection, Component);

public:
    Event<> Recovered;      // it was put back to a safe place
    bool HoldOffSettling(); // whether it is inside terrain, and on its way out
};
