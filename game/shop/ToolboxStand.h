// Lets whoever holds a toolbox put it under the refill machine's funnel by using the machine.
#pragma once

#include "game/player/Interactable.h"

class ToolboxStand : public Interactable {
    COMPONENT(ToolboxStand, Interactable);

public:
    bool CanInteract(PlayerItemHolder& holder) override;
    Tips::Tip WhyNot(const PlayerItemHolder&) const override { return {"Tip_RefillMachine"}; }
    void Interact(PlayerItemHolder& holder) override;

private:
    Ref<GameObject> place; // its middle
    float width = 1;       // with room for several
};
