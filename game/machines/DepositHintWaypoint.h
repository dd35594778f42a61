// Leads players to the machine that buys full buckets, the first time they hold one.
#pragma once

#include "game/player/items/HintWaypoint.h"

class DepositHintWaypoint : public HintWaypoint {
    COMPONENT(DepositHintWaypoint, HintWaypoint);

public:
    DepositHintWaypoint() : HintWaypoint("Hint_Deposit") {}
    std::string depositTargetId = "deposit";

protected:
    const std::string& TargetId() const override { return depositTargetId; }
    bool BelongsThere(const HeldItem& inHand) const override;
};
