// What players aim at to open or close a fridge.
#pragma once

#include "game/player/Interactable.h"

class FridgeDoor;

class FridgeDoorInteractable : public Interactable {
    COMPONENT(FridgeDoorInteractable, Interactable);

public:
    std::string PromptKey() const override;
    bool CanInteract(PlayerItemHolder& holder) override;
    void Interact(PlayerItemHolder& holder) override;

protected:
    void Awake() override;

private:
    Ref<FridgeDoor> _door; // on the same object
};
