#include "game/shop/WardrobeCoatInteractable.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/shop/Wardrobe.h"

COMPONENT_CLASS(WardrobeCoatInteractable) { PRIVATE_FIELDS(wardrobe); }

void WardrobeCoatInteractable::Awake() {
    Interactable::Awake();
    if (!_wardrobe) LogError("[WardrobeCoatInteractable] '{}' has no Wardrobe", gameObject.name);
}

bool WardrobeCoatInteractable::CanInteract(PlayerItemHolder& holder) {
    return _wardrobe && _wardrobe->CanEquip(holder);
}

void WardrobeCoatInteractable::Interact(PlayerItemHolder&) {
    if (_wardrobe) _wardrobe->RequestEquip();
}
