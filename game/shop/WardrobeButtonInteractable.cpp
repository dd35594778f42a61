/*
 * Adds two conditions to what the base button asks for before it can be pressed: a wardrobe must
 * be set, and the holder must be the player it is assigned to.
 */
#include "game/shop/WardrobeButtonInteractable.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/shop/Wardrobe.h"

COMPONENT_CLASS(WardrobeButtonInteractable) { PRIVATE_FIELDS(wardrobe); }

void WardrobeButtonInteractable::Awake() {
    PushButtonInteractable::Awake();
    if (!_wardrobe) LogError("[WardrobeButtonInteractable] '{}' has no Wardrobe", gameObject.name);
}

bool WardrobeButtonInteractable::CanInteract(PlayerItemHolder& holder) {
    return PushButtonInteractable::CanInteract(holder) && _wardrobe && _wardrobe->IsAssignedPlayer(holder);
}
