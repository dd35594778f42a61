// Any of the crew's robots, as its battery, wear, level and its pad's terminal see it
#pragma once

#include "engine/data/Type.h"
#include "engine/math/Vector.h"

#include <string>

class GarageTerminal;

enum class BotType : int32_t { Collector, Drone };
ENUM(BotType);

class IFleetBot {
public:
    virtual ~IFleetBot() = default;
    virtual GarageTerminal* PurchaseTerminal() const = 0; // the one that sells it; null if the crew always had it
    virtual bool IsPurchased() const;
    virtual bool IsOperational() const = 0; // bought and not broken
    virtual bool IsActivelyWorking() const = 0;
    virtual bool IsCommuting() const = 0; // on its way between the pad and the first work
    virtual bool AtPad() const = 0;       // where it charges
    virtual Vector3 PadPosition() const = 0;

    // On the server. All of these drop what it is carrying and its claims.
    virtual void ServerAbandonJobAndReturn() = 0;                 // to the pad, to charge
    virtual void ServerAbandonJobAndHalt() = 0;                   // because it is broken
    virtual void ServerRecallHome(const std::string& reason) = 0; // moves it there at once
};
