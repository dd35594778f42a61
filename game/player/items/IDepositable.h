// What the deposit machine accepts, empties and returns.
#pragma once

#include "engine/math/Quaternion.h"
#include "game/words/ResourceType.h"

#include <optional>
#include <string>

// Its contents.
struct DepositedGoods {
    std::optional<ResourceType> type; // empty if there is nothing in it
    int units = 0;
    float fill = 0; // 0 to 1
};

class IDepositable {
public:
    virtual ~IDepositable() = default;

    virtual DepositedGoods GetGoods() const = 0;
    virtual void OnMachineProcess() = 0; // on the server; it is empty from now on

    // Its position on the belts, relative to them.
    virtual Vector3 DepositPositionOffset() const { return {}; }
    virtual Quaternion DepositRotationOffset() const { return {}; }

    // What the machine's flaps do for it, and how long after it starts moving.
    virtual std::string EnterFlapState() const { return ""; }
    virtual float EnterFlapStateDelay() const { return 0; }
    virtual std::string ExitFlapState() const { return ""; }
    virtual float ExitFlapStateDelay() const { return 0; }
};
