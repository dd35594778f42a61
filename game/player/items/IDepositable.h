// What the deposit machine takes in, empties and gives back.
#pragma once

#include "engine/math/Quaternion.h"
#include "game/words/ResourceType.h"

#include <optional>
#include <string>

// What is in it.
struct DepositedGoods {
    std::optional<ResourceType> type; // none when it is empty
    int units = 0;
    float fill = 0; // 0 to 1
};

class IDepositable {
public:
    virtual ~IDepositable() = default;

    virtual DepositedGoods GetGoods() const = 0;
    virtual void OnMachineProcess() = 0; // it is empty from now on; on the server

    // How it stands on the belts, seen from them.
    virtual Vector3 DepositPositionOffset() const { return {}; }
    virtual Quaternion DepositRotationOffset() const { return {}; }

    // What the machine's flaps do for it, and how long after it begins to move.
    virtual std::string EnterFlapState() const { return ""; }
    virtual float EnterFlapStateDelay() const { return 0; }
    virtual std::string ExitFlapState() const { return ""; }
    virtual float ExitFlapStateDelay() const { return 0; }
};
