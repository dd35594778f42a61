#include "game/player/items/PressedItem.h"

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
    Turn(down);
    Send<&PressedItem::CmdSetActive>(down);
}

void PressedItem::CmdSetActive(bool active) {
    if (holder) isActive = active;
}

void PressedItem::PutAway() {
    _isPressed = false;
    Turn(false);
    if (IsServer()) isActive = false;
}

void PressedItem::Turn(bool on) {
    if (std::exchange(_isOn, on) != on) OnTurned(on);
}

ItemPose PressedItem::ComputeHold(const HoldContext& context) {
    Turn(IsOwner() ? _isPressed : isActive.Get());
    _blend = MoveTowards(_blend, _isOn ? 1 : 0, transitionSpeed * Time::Delta());
    holdOffset = Lerp(_restOffset, useOffset, _blend);
    holdRotation = Lerp(_restRotation, useRotation, _blend);
    return Super::ComputeHold(context);
}
