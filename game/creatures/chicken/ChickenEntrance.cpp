#include "game/creatures/chicken/ChickenEntrance.h"

#include "engine/objects/GameObject.h"
#include "game/creatures/chicken/Chicken.h"
#include "game/creatures/chicken/ChickenDestination.h"
#include "game/player/items/PlayerItemHolder.h"

COMPONENT_CLASS(ChickenEntrance) {}

static bool HoldsChicken(const PlayerItemHolder& holder) {
    return dynamic_cast<const Chicken*>(holder.CurrentItem());
}

bool ChickenEntrance::CanInteract(PlayerItemHolder& holder) {
    const auto* place = gameObject.GetInParents<IChickenDestination>();
    return place && place->AcceptingChicken() && HoldsChicken(holder);
}

// Later, the scene there speaks for itself.
Tips::Tip ChickenEntrance::WhyNot(const PlayerItemHolder& holder) const {
    const auto* place = gameObject.GetInParents<IChickenDestination>();
    return {place && place->AcceptingChicken() && !HoldsChicken(holder) ? "Info_ChickenEntrance" : ""};
}

void ChickenEntrance::Interact(PlayerItemHolder& holder) { holder.Drop(); }
