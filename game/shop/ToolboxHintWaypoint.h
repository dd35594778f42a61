// Leads players whose toolbox is empty for the first time to the machine that refills it.
#pragma once

#include "game/player/items/HintWaypoint.h"

class ToolboxHintWaypoint : public HintWaypoint {
    COMPONENT(ToolboxHintWaypoint, HintWaypoint);

public:
    ToolboxHintWaypoint() : HintWaypoint("Hint_ToolboxRefill", "Tip_ToolboxEmpty") {}
    std::string refillTargetId = "toolbox";

protected:
    const std::string& TargetId() const override { return refillTargetId; }
    bool BelongsThere(const HeldItem& inHand) const override;
};
