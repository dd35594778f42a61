#include "game/facility/MovingDoor.h"

#include "engine/net/NetworkServer.h"
#include "engine/physics/Collider.h"
#include "game/facility/Doorway.h"
#include "game/facility/PushButton.h"

COMPONENT_CLASS(MovingDoor) { PRIVATE_FIELDS(isOpen, buttons, doorwayCollider); }

void MovingDoor::OnClientStart() {
    for (const auto& button : _buttons)
        if (button)
            button->OnPressed.Add(this, [this] {
                if (IsServer()) ServerToggle(true);
            });
    OnOpened.Add(this, [this] { TellButtons(true); });
    OnClosed.Add(this, [this] {
        TellButtons(false);
        StartRoutine(ClearThreshold(_doorwayCollider));
    });
    TellButtons(_isOpen);
    Snap();
}

void MovingDoor::TellButtons(bool isOpen) { // the buttons can only open the door
    for (const auto& button : _buttons)
        if (button) button->whyUseless = {isOpen ? "Tip_DoorIsOpen" : ""};
}

void MovingDoor::ServerOpen() {
    SERVER_ONLY();
    if (_isOpen) return;
    _isOpen = true;
    if (IsServer()) SendMove(true);
}

bool MovingDoor::ServerClose() {
    SERVER_ONLY(false);
    if (!_isOpen || ServerIsBlocked()) return false;
    _isOpen = false;
    if (IsServer()) SendMove(false);
    return true;
}

bool MovingDoor::ServerIsBlocked() const { return AnyPlayerInDoorway(Doorway()); }
