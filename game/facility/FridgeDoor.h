// A fridge's door, which anyone can open, with a light behind it.
#pragma once

#include "game/facility/SwingDoor.h"

class FridgeDoor : public SwingDoor {
    COMPONENT(FridgeDoor, SwingDoor);

public:
    void RequestToggle() { Send<&FridgeDoor::CmdToggle>(); }

protected:
    void OnClientStart() override;

private:
    void CmdToggle(Connection& sender);

    Ref<GameObject> _light; // set in the scene
};
