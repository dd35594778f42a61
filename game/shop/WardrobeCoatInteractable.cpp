/*
 * Passes questions about the coat, and its use, on to the Wardrobe, without which it can't be
 * used.
 */
#include "game/shop/WardrobeCoatInteractable.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/shop/Wardrobe.h"

COMPONENT_CLASS(WardrobeCoatInteractable) { PRIVATE_FIELDS(wardrobe); }

void WardrobeCoatInteractable::Awake() {
    Interactable::Awake();
    if (!_wardrobe) LogError("[WardrobeCoatInteractable] '{}' has no Wardrobe", gameObject.name);
}

bool WardrobeCoatInteractable::CanInteract(PlayerItemHolder& holder) {
    return _wardrobe && _wardrobe->CanEquip(holder);
}

Tips::Tip WardrobeCoatInteractable::WhyNot(const PlayerItemHolder& holder) const {
    // Others get no tip at all; the owner is told first that the coat is already worn, and
    // otherwise what WhyNoHand finds.
    if (!_wardrobe || !_wardrobe->IsAssignedPlayer(holder)) return {};
    if (_wardrobe->ShowsWorn()) return {"Tip_CoatWorn"};
    return holder.WhyNoHand();
}

void WardrobeCoatInteractable::Interact(PlayerItemHolder&) {
    if (_wardrobe) _wardrobe->RequestEquip();
}
