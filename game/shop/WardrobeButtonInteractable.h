// A wardrobe's button: only the room's owner can press it.
#pragma once

#include "game/facility/PushButtonInteractable.h"

class Wardrobe;

class WardrobeButtonInteractable : public PushButtonInteractable {
    COMPONENT(WardrobeButtonInteractable, PushButtonInteractable);

public:
    bool CanInteract(PlayerItemHolder& holder) override;

protected:
    void Awake() override;

private:
    Ref<Wardrobe> _wardrobe;
};
