// Leads a player who carries something out of the egg for the first time to the machine that pays for it.
#pragma once

#include "game/player/items/HintWaypoint.h"

class ShredderHintWaypoint : public HintWaypoint {
    COMPONENT(ShredderHintWaypoint, HintWaypoint);

public:
    ShredderHintWaypoint() : HintWaypoint("Hint_Shredder") {}
    std::string shredderTargetId = "shredder";

protected:
    const std::string& TargetId() const override { return shredderTargetId; }
    bool BelongsThere(const HeldItem& inHand) const override;
};
