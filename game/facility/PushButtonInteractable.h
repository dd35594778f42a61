// What players aim at to press a button, with a free hand.
#pragma once

#include "game/player/Interactable.h"

class PushButtonInteractable : public Interactable {
    COMPONENT(PushButtonInteractable, Interactable);

public:
    bool UsesFreeHand() const override { return true; }
    bool CanInteract(PlayerItemHolder& holder) override;
    Tips::Tip WhyNot(const PlayerItemHolder& holder) const override;
    void Interact(PlayerItemHolder& holder) override;

private:
    bool IsAtHand(const PlayerItemHolder& holder) const;

    bool needsFreeHand = true; // otherwise an elbow will do
};
