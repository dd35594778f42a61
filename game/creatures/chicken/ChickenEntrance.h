// Where players who carry the chicken put it down, in front of the place that takes it
#pragma once

#include "game/player/Interactable.h"

class ChickenEntrance : public Interactable {
    COMPONENT(ChickenEntrance, Interactable);

public:
    bool CanInteract(PlayerItemHolder& holder) override;
    Tips::Tip WhyNot(const PlayerItemHolder&) const override;
    void Interact(PlayerItemHolder& holder) override;
};
