// What saved worlds keep of carts. Each is identified by its id; an upgraded one replaces the scene's.
#include "engine/base/Log.h"
#include "engine/base/OrderedSet.h"
#include "engine/objects/GameObject.h"
#include "game/fleet/carts/CartFleetManager.h"
#include "game/fleet/carts/GolfCart.h"
#include "game/save/SavePart.h"

#include <algorithm>

namespace {
struct AllVehiclesSaveData {
    std::vector<VehicleSaveData> vehicles;
    RECORD(AllVehiclesSaveData);
};
DESCRIBE_RECORD(AllVehiclesSaveData, vehicles)

std::optional<AllVehiclesSaveData> CaptureCarts() {
    AllVehiclesSaveData all;
    // Only the first cart with a given id is saved. Restore looks carts up by id, so a second
    // record would be applied to the same cart.
    OrderedSet<std::string> ids;
    for (const GolfCart* cart : GolfCart::All())
        if (cart->CartId().empty())
            LogWarning("[SaveManager] cart '{}' has no Cart Id", cart->gameObject.name);
        else if (!ids.Add(cart->CartId()))
            LogError("[SaveManager] duplicate cart id {} on {}", cart->CartId(), cart->gameObject.name);
        else
            all.vehicles.push_back(cart->GetSaveData());
    // No value at all, rather than an empty list.
    if (all.vehicles.empty()) return {};
    return all;
}

void Restore(const VehicleSaveData& data) {
    GolfCart* cart = GolfCart::Find(data.cartId);
    if (!cart) return LogWarning("[SaveManager] no cart with id '{}' in scene", data.cartId);
    // A record with tier 0 counts as tier 1.
    int tier = std::max(data.tier, 1);
    CartFleetManager* fleet = CartFleetManager::Instance();
    // The swap must precede ServerApplySaveData, since it makes another object and the data would
    // otherwise go to the cart being destroyed. If the tier doesn't exist, the old cart comes back
    // and gets the data.
    if (tier != cart->Tier() && fleet)
        cart = fleet->ServerSwapTier(cart, tier, false);
    else if (tier != cart->Tier())
        LogError("[SaveManager] cart '{}' saved at tier {}, no CartFleetManager (still tier {})", data.cartId,
                 tier, cart->Tier());
    cart->ServerApplySaveData(data);
}

void RestoreCarts(const AllVehiclesSaveData* all) {
    // Nothing was saved for carts, so those in the scene stay as they are.
    if (!all) return;
    for (const VehicleSaveData& data : all->vehicles)
        if (!data.cartId.empty()) Restore(data);
}

SavePart s_carts(SaveMember::vehicles, &CaptureCarts, &RestoreCarts);
}
