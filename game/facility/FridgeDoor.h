// A fridge's door, for everybody's hands, with a light behind it.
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
