// Where whoever carries the chicken puts it down before the place that takes it.
#pragma once

#include "game/player/Interactable.h"

class ChickenEntrance : public Interactable {
    COMPONENT(ChickenEntrance, Interactable);

public:
    bool CanInteract(PlayerItemHolder& holder) override;
    const char* WhyNot(const PlayerItemHolder&) const override;
    void Interact(PlayerItemHolder& holder) override;
};
