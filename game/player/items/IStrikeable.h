// Something alive: it reacts when a tool strikes it, and carts can run it over.
#pragma once

#include "engine/math/Vector.h"
#include "game/player/items/SwingOutcome.h"

class Connection;

class IStrikeable {
public:
    virtual ~IStrikeable() = default;
    virtual void OnToolStrike(Vector3 point, SwingToolKind tool) = 0; // on the peer of the tool's holder
    virtual bool IsQuick() const { return false; }                    // a blow right beside it counts too
    virtual void ServerRunOver(Connection* /*driver*/) {}             // at speed
};
