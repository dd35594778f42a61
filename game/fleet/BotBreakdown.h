// The wear of a robot, found on it by those who strike it. There are no robots yet.
#pragma once

#include "engine/math/Vector.h"

class BotBreakdown {
public:
    virtual ~BotBreakdown() = default;
    virtual bool NeedsRepair() const = 0;
    virtual float Condition01() const = 0;            // 0: worn out
    virtual bool ServerRepair(float condition01) = 0; // true when nothing is left to repair
    virtual void PlayRepairEffect(Vector3 point, bool finished, float condition01) = 0; // on this peer
};
