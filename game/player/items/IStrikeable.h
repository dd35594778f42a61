// Something alive: it stirs when a tool strikes it, and carts may run it over.
#pragma once

#include "engine/math/Vector.h"
#include "game/player/items/SwingOutcome.h"

class Connection;

class IStrikeable {
public:
    virtual ~IStrikeable() = default;
    virtual void OnToolStrike(Vector3 point, SwingToolKind tool) = 0; // on the peer whose tool it is
    virtual bool IsQuick() const { return false; }                    // so a blow right beside it counts
    virtual void ServerRunOver(Connection* /*driver*/) {}             // at speed
};
