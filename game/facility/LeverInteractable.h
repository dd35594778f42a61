// What players aim at to pull a lever.
#pragma once

#include "game/player/Interactable.h"

class LeverInteractable : public Interactable {
    COMPONENT(LeverInteractable, Interactable);

public:
    bool CanInteract(PlayerItemHolder& holder) override;
    Tips::Tip WhyNot(const PlayerItemHolder& holder) const override;
    bool TellsWhyNotAtOnce() const override { return true; } // the buttons next to it accept any hand
    void Interact(PlayerItemHolder& holder) override;
};
