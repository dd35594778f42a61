// A fridge's door, which anyone can open, with a light behind it.
#pragma once

#include "game/facility/SwingDoor.h"

class FridgeDoor : public SwingDoor {
    COMPONENT(FridgeDoor, SwingDoor);

public:
    void RequestToggle() { Send<&FridgeDoor::CmdToggle>(IsOpen()); }

protected:
    void OnClientStart() override;

private:
    void CmdToggle(Connection& sender, bool seenOpen);

    Ref<GameObject> _light; // set in the scene
};
