#include "game/creatures/chicken/ChickenEntrance.h"

#include "engine/objects/GameObject.h"
#include "game/creatures/chicken/Chicken.h"
#include "game/creatures/chicken/ChickenDestination.h"
#include "game/player/items/PlayerItemHolder.h"

COMPONENT_CLASS(ChickenEntrance) {}

bool ChickenEntrance::CanInteract(PlayerItemHolder& holder) {
    const auto* place = gameObject.GetInParents<IChickenDestination>();
    return place && place->AcceptingChicken() && dynamic_cast<Chicken*>(holder.CurrentItem());
}

// Later, the scene there speaks for itself.
Tips::Tip ChickenEntrance::WhyNot(const PlayerItemHolder&) const {
    const auto* place = gameObject.GetInParents<IChickenDestination>();
    return {place && place->AcceptingChicken() ? "Info_ChickenEntrance" : ""};
}

void ChickenEntrance::Interact(PlayerItemHolder& holder) { holder.Drop(); }
