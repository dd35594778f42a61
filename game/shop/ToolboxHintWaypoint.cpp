/*
 * Applies the hint only to an empty toolbox in hand, once a toolbox has been bought; without a
 * shop manager there is no hint.
 */
#include "game/shop/ToolboxHintWaypoint.h"

#include "game/scaffold/Toolbox.h"
#include "game/shop/ShopStateManager.h"

COMPONENT_CLASS(ToolboxHintWaypoint) { FIELDS(refillTargetId); }

bool ToolboxHintWaypoint::BelongsThere(const HeldItem& inHand) const {
    const auto* box = dynamic_cast<const Toolbox*>(&inHand);
    const ShopStateManager* shop = ShopStateManager::Instance();
    return box && box->IsEmpty() && shop && shop->ToolboxBought(); // the machine serves customers
}
