#include "game/machines/ShredderHintWaypoint.h"

#include "game/deposits/FreedDeposit.h"

COMPONENT_CLASS(ShredderHintWaypoint) { FIELDS(shredderTargetId); }

bool ShredderHintWaypoint::BelongsThere(const HeldItem& inHand) const {
    const auto* deposit = dynamic_cast<const FreedDeposit*>(&inHand);
    return deposit && !deposit->IsDormant();
}
