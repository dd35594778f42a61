// Leads a player who carries something out of the egg for the first time to the machine that pays for it; first to the
// terminal that opens its room, while that is shut.
#pragma once

#include "game/player/items/HintWaypoint.h"

class GarageTerminal;

class ShredderHintWaypoint : public HintWaypoint {
    COMPONENT(ShredderHintWaypoint, HintWaypoint);

public:
    ShredderHintWaypoint() : HintWaypoint("Hint_Shredder") {}
    std::string shredderTargetId = "shredder", terminalTargetId = "depot";
    Ref<GarageTerminal> terminal; // none: its room is open

protected:
    const std::string& TargetId() const override;
    bool BelongsThere(const HeldItem& inHand) const override;
};
