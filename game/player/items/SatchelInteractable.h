// Lets players put on a satchel that is lying around. Those who already have enough room can only carry it.
#pragma once

#include "game/player/Interactable.h"

class SatchelItem;

class SatchelInteractable : public Interactable {
    COMPONENT(SatchelInteractable, Interactable);

public:
    std::string PromptKey() const override { return "Prompt_Wear"; }
    bool CanInteract(PlayerItemHolder& holder) override;
    void Interact(PlayerItemHolder& holder) override;

protected:
    void Awake() override;

private:
    Ref<SatchelItem> _satchel;
};
