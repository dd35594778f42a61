/*
 * Switches an item for as long as its owner presses: the owner's peer reacts at once and tells the
 * server, whose isActive then switches the others, while ComputeHold blends the pose.
 */
#include "game/tools/PressedItem.h"

#include "engine/objects/Time.h"

COMPONENT_CLASS(PressedItem) {
    FIELDS(useOffset, useRotation, transitionSpeed);
    COMMAND(CmdSetActive);
}

void PressedItem::Awake() {
    Super::Awake();
    _restOffset = holdOffset;
    _restRotation = holdRotation;
}

void PressedItem::Press(bool down) {
    if (!IsOwner()) return;
    _isPressed = down;
    Switch(down);
    Send<&PressedItem::CmdSetActive>(down);
}

void PressedItem::CmdSetActive(bool active) {
    // A press that arrives after the item was dropped is ignored, or it would run with nobody
    // holding it.
    if (holder) isActive = active;
}

// Who holds it has switched it already.
void PressedItem::OnActiveChanged(bool, bool now) {
    if (!IsOwner()) Switch(now);
}

void PressedItem::PutAway() {
    _isPressed = false;
    Switch(false);
    if (IsServer()) isActive = false;
}

ItemPose PressedItem::ComputeHold(const HoldContext& context) {
    _blend = MoveTowards(_blend, IsActive() ? 1 : 0, transitionSpeed * Time::Delta());
    holdOffset = Lerp(_restOffset, useOffset, _blend);
    holdRotation = Lerp(_restRotation, useRotation, _blend);
    return Super::ComputeHold(context);
}
