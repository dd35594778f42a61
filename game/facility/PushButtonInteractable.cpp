#include "game/facility/PushButtonInteractable.h"

#include "engine/objects/GameObject.h"
#include "game/facility/PlayerDeviceSync.h"
#include "game/facility/PushButton.h"
#include "game/player/items/PlayerItemHolder.h"

COMPONENT_CLASS(PushButtonInteractable) {
    type.Requires<PushButton>();
    FIELDS(needsFreeHand);
}

bool PushButtonInteractable::IsAtHand(const PlayerItemHolder& holder) const {
    return !needsFreeHand || holder.HasFreeHand();
}

bool PushButtonInteractable::CanInteract(PlayerItemHolder& holder) {
    const auto& button = *gameObject.Get<PushButton>();
    return IsAtHand(holder) && !button.whyUseless && !button.IsCoolingDown();
}

Tips::Tip PushButtonInteractable::WhyNot(const PlayerItemHolder& holder) const {
    if (const Tips::Tip& useless = gameObject.Get<PushButton>()->whyUseless) return useless;
    return {IsAtHand(holder) ? "" : "Tip_HandNeeded"};
}

void PushButtonInteractable::Interact(PlayerItemHolder& holder) {
    if (auto* sync = holder.gameObject.GetInParents<PlayerDeviceSync>())
        sync->RequestButtonPress(*gameObject.Get<PushButton>());
}
