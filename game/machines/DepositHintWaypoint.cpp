#include "game/machines/DepositHintWaypoint.h"

#include "game/tools/Bucket.h"

COMPONENT_CLASS(DepositHintWaypoint) { FIELDS(depositTargetId); }

bool DepositHintWaypoint::BelongsThere(const HeldItem& inHand) const {
    const auto* bucket = dynamic_cast<const Bucket*>(&inHand);
    return bucket && bucket->IsFull();
}
