// Lets the day open and close the shutter on its object: the lobby's, whose opening starts work, or the break room's.
#pragma once

#include "engine/objects/Component.h"

class GarageDoor;

class DayDoor : public Component {
    COMPONENT(DayDoor, Component);

public:
    bool isLobby = false; // otherwise the break room's

protected:
    void Awake() override;

private:
    void Report() const; // whether the lobby's is open

    Ref<GarageDoor> _door;
};
