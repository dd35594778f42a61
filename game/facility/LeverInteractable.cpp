#include "game/facility/LeverInteractable.h"

#include "engine/objects/GameObject.h"
#include "game/facility/Lever.h"
#include "game/facility/PlayerDeviceSync.h"
#include "game/player/items/PlayerItemHolder.h"

COMPONENT_CLASS(LeverInteractable) { type.Requires<Lever>(); }

bool LeverInteractable::CanInteract(PlayerItemHolder& holder) {
    const Lever& lever = *gameObject.Get<Lever>();
    return !holder.IsHoldingItem() && !lever.IsCoolingDown() &&
           (!lever.ExtraCanInteract || lever.ExtraCanInteract());
}

Tips::Tip LeverInteractable::WhyNot(const PlayerItemHolder& holder) const {
    const Lever& lever = *gameObject.Get<Lever>();
    if (lever.ExtraCanInteract && !lever.ExtraCanInteract())
        return {"Common_InsertCard"}; // playing costs money
    return holder.WhyNoHand();
}

void LeverInteractable::Interact(PlayerItemHolder& holder) {
    if (auto* sync = holder.gameObject.GetInParents<PlayerDeviceSync>())
        sync->RequestLeverPull(*gameObject.Get<Lever>());
}
