// What players aim at to open or close a fridge.
#pragma once

#include "game/player/Interactable.h"

class FridgeDoorInteractable : public Interactable {
    COMPONENT(FridgeDoorInteractable, Interactable);

public:
    std::string PromptKey() const override;
    void Interact(PlayerItemHolder& holder) override;
};
