#include "game/facility/PushButtonInteractable.h"

#include "engine/objects/GameObject.h"
#include "game/facility/PlayerDeviceSync.h"
#include "game/facility/PushButton.h"
#include "game/items/PlayerItemHolder.h"

COMPONENT_CLASS(PushButtonInteractable) {}

void PushButtonInteractable::Awake() {
    Interactable::Awake();
    button = gameObject.Get<PushButton>();
}

bool PushButtonInteractable::CanInteract(PlayerItemHolder& holder) {
    return button && holder.HasFreeHand() && !button->IsCoolingDown();
}

void PushButtonInteractable::Interact(PlayerItemHolder& holder) {
    auto* sync = holder.gameObject.GetInParents<PlayerDeviceSync>();
    if (button && sync) sync->RequestButtonPress(*button);
}
