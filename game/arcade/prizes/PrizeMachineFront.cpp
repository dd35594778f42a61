/*
 * Passes the player on to the badge reader while that is empty, and once it holds a badge refuses
 * with a tip of its own.
 */
#include "game/arcade/prizes/PrizeMachineFront.h"

#include "game/facility/BadgeReader.h"

COMPONENT_CLASS(PrizeMachineFront) { FIELDS(reader); }

bool PrizeMachineFront::CanInteract(PlayerItemHolder& holder) {
    return !reader->HasBadge() && reader->CanInteract(holder);
}

const char* PrizeMachineFront::WhyNot(const PlayerItemHolder& holder) const {
    return reader->HasBadge() ? "Tip_PrizeMachine" : reader->WhyNot(holder);
}

void PrizeMachineFront::Interact(PlayerItemHolder& holder) { reader->Interact(holder); }
