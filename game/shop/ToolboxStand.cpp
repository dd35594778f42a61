/*
 * Puts the held toolbox at the spot along the stand's local x axis that its holder looks at.
 */
#include "game/shop/ToolboxStand.h"

#include "engine/objects/GameObject.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/scaffold/Toolbox.h"

COMPONENT_CLASS(ToolboxStand) { FIELDS(place, width); }

bool ToolboxStand::CanInteract(PlayerItemHolder& holder) {
    return dynamic_cast<const Toolbox*>(holder.CurrentItem()) != nullptr;
}

// Where the holder is looking, beside the toolboxes of others.
void ToolboxStand::Interact(PlayerItemHolder& holder) {
    float aside = place->transform.ToLocalPoint(holder.Aim().LooksAt()).x;
    // With a width of 1, a look at 0.8 is clamped to 0.5, the stand's end.
    holder.PutDown(place->transform.ToWorldPoint({Clamp(aside, -width / 2, width / 2), 0, 0}));
}
