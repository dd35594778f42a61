/*
 * Chooses the hint's target whenever asked: the terminal while one is set and still locked,
 * otherwise the shredder. Of things in hand, only deposits that aren't dormant call for it.
 */
#include "game/machines/ShredderHintWaypoint.h"

#include "game/deposits/FreedDeposit.h"
#include "game/fleet/garage/GarageTerminal.h"

COMPONENT_CLASS(ShredderHintWaypoint) { FIELDS(shredderTargetId, terminalTargetId, terminal); }

const std::string& ShredderHintWaypoint::TargetId() const {
    return terminal && !terminal->IsUnlocked() ? terminalTargetId : shredderTargetId;
}

bool ShredderHintWaypoint::BelongsThere(const HeldItem& inHand) const {
    const auto* deposit = dynamic_cast<const FreedDeposit*>(&inHand);
    return deposit && !deposit->IsDormant();
}
