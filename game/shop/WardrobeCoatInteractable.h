// The coat in a wardrobe, for its owner to put on.
#pragma once

#include "game/player/Interactable.h"

class Wardrobe;

class WardrobeCoatInteractable : public Interactable {
    COMPONENT(WardrobeCoatInteractable, Interactable);

public:
    std::string PromptKey() const override { return "Prompt_Wear"; }
    bool CanInteract(PlayerItemHolder& holder) override;
    Tips::Tip WhyNot(const PlayerItemHolder& holder) const override;
    void Interact(PlayerItemHolder& holder) override;

protected:
    void Awake() override;

private:
    Ref<Wardrobe> _wardrobe;
};
