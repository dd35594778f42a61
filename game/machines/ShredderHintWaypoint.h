// Leads players to the machine that pays for things from the egg, the first time they carry one; if its room is still
// closed, first to the terminal that opens it.
#pragma once

#include "game/player/items/HintWaypoint.h"

class GarageTerminal;

class ShredderHintWaypoint : public HintWaypoint {
    COMPONENT(ShredderHintWaypoint, HintWaypoint);

public:
    ShredderHintWaypoint() : HintWaypoint("Hint_Shredder") {}
    std::string shredderTargetId = "shredder", terminalTargetId = "depot";
    Ref<GarageTerminal> terminal; // null: its room is open

protected:
    const std::string& TargetId() const override;
    bool BelongsThere(const HeldItem& inHand) const override;
};
