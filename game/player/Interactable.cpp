#include "game/player/Interactable.h"

#include "engine/objects/GameObject.h"
#include "game/effects/HoverOutlineTarget.h"
#include "game/player/items/PlayerItemHolder.h"

DESCRIBE_ENUM(HandReachStyle, Hold, Pulse)
COMPONENT_CLASS(Interactable) {
    FIELDS(handTarget, hand, rangeOverride, prompt, _handReachStyle, _handReachDuration, _handRotationWeight,
           _handCloses);
}

void Interactable::Awake() { HoverOutlineTarget::EnsureOn(gameObject); }

Transform* Interactable::HandTarget() const { return handTarget ? &handTarget->transform : nullptr; }

HoldHand Interactable::HandFor(const PlayerItemHolder* holder) const {
    HoldHand other = hand == HoldHand::Right ? HoldHand::Left : HoldHand::Right;
    bool changes =
        UsesFreeHand() && holder && holder->IsHandUsedByItem(hand) && !holder->IsHandUsedByItem(other);
    return changes ? other : hand;
}
