#include "game/player/items/SatchelInteractable.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/player/items/HotbarSlots.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/items/SatchelItem.h"

COMPONENT_CLASS(SatchelInteractable) { PRIVATE_FIELDS(satchel); }

void SatchelInteractable::Awake() {
    Interactable::Awake();
    if (!_satchel) LogError("[SatchelInteractable] '{}' has no satchel assigned", gameObject.name);
}

bool SatchelInteractable::CanInteract(PlayerItemHolder& holder) {
    return _satchel && _satchel->IsFree() && !_satchel->IsBroken() &&
           holder.UnlockedSlots() < HotbarSlots::Most;
}

void SatchelInteractable::Interact(PlayerItemHolder& holder) {
    if (_satchel) holder.RequestWearSatchel(*_satchel);
}
