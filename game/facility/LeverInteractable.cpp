#include "game/facility/LeverInteractable.h"

#include "engine/objects/GameObject.h"
#include "game/facility/Lever.h"
#include "game/facility/PlayerDeviceSync.h"
#include "game/items/PlayerItemHolder.h"

COMPONENT_CLASS(LeverInteractable) {}

void LeverInteractable::Awake() {
    Interactable::Awake();
    lever = gameObject.Get<Lever>();
}

bool LeverInteractable::CanInteract(PlayerItemHolder& holder) {
    return lever && !holder.IsHoldingItem() && !lever->IsCoolingDown() &&
           (!lever->ExtraCanInteract || lever->ExtraCanInteract());
}

void LeverInteractable::Interact(PlayerItemHolder& holder) {
    auto* sync = holder.gameObject.GetInParents<PlayerDeviceSync>();
    if (lever && sync) sync->RequestLeverPull(*lever);
}
