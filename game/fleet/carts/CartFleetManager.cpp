/*
 * Holds the template and price of each cart tier and exchanges a live cart for one of another
 * tier. ServerSwapTier takes both the upgrades sold at terminals and the tiers restored from saved
 * worlds; deliverHome tells them apart. It spawns the new cart, moves the cargo bed by bed, and
 * only then destroys the old one, so callers must go on with the cart it returns.
 */
#include "game/fleet/carts/CartFleetManager.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/fleet/carts/CartCargoBed.h"
#include "game/fleet/carts/GolfCart.h"

#include <algorithm>

COMPONENT_CLASS(CartFleetManager) { FIELDS(tierPrefabs, tierPrices); }

void CartFleetManager::Awake() {
    // A second manager removes itself and leaves the first in charge.
    if (*s_instance) return Destroy(*this);
    *s_instance = this;
    if (tierPrefabs.empty()) return LogError("[CartFleetManager] no tier prefabs");
    for (size_t i = 0; i < tierPrefabs.size(); ++i)
        if (!tierPrefabs[i]) LogError("[CartFleetManager] tier {} has no prefab", i + 1);
    if (tierPrices.size() != tierPrefabs.size())
        LogError("[CartFleetManager] tierPrices has {} entries for {} tiers", tierPrices.size(),
                 tierPrefabs.size());
}

void CartFleetManager::OnDestroy() {
    // The test matters when a surplus manager is destroyed, which must not unregister the real
    // one.
    if (*s_instance == this) *s_instance = nullptr;
}

const GameObject* CartFleetManager::TemplateOf(int tier) const {
    // Tiers count from 1, so tier 3 is entry 2. An entry without a prefab gives null, just like a
    // tier out of range.
    return tier >= 1 && tier <= MaxTier() ? tierPrefabs[size_t(tier - 1)].Get() : nullptr;
}

// What can't be delivered has no price.
int CartFleetManager::PriceForTier(int tier) const {
    // With four prefabs but three prices, tier 4 costs -1: it can't be bought, though
    // ServerSwapTier can still build it.
    return TemplateOf(tier) && size_t(tier) <= tierPrices.size() ? tierPrices[size_t(tier - 1)] : -1;
}

static void MoveCargo(const GolfCart& from, const GolfCart& to, bool isUpgrade) {
    // A copy from which each matched bed is struck. Two bucket beds thus go to the first and
    // second bucket bed of the new cart, not both to the first.
    std::vector<CartCargoBed*> free = to.Beds();
    for (size_t i = 0; i < from.Beds().size(); ++i) {
        CartCargoBed& bed = *from.Beds()[i];
        auto match = std::ranges::find(free, bed.Accepts(), &CartCargoBed::Accepts);
        if (match == free.end()) {
            if (isUpgrade &&
                bed.OccupiedCount() > 0) // otherwise a world is being loaded, with cargo of its own
                LogError("[CartFleetManager] '{}' has no {} bed left for '{}' bed {}, its cargo is set down",
                         to.gameObject.name, TypeOf<CartCargoBed::CargoKind>().Names()[size_t(bed.Accepts())],
                         from.gameObject.name, i);
            continue;
        }
        bed.ServerTransferCargoTo(**match);
        free.erase(match);
    }
}

GolfCart* CartFleetManager::ServerSwapTier(GolfCart* old, int tier, bool deliverHome) {
    SERVER_ONLY(nullptr);
    if (!old) return nullptr;
    const GameObject* original = TemplateOf(tier);
    if (!original) {
        LogError("[CartFleetManager] no prefab for tier {}, '{}' not swapped", tier, old->CartId());
        return old;
    }
    // Riders have to be off before their cart is destroyed below.
    old->ServerEjectRiders();
    GolfCart::Pose pose = old->HomePose();
    if (!deliverHome) pose = {old->transform.Position(), old->transform.Rotation()};
    auto& cart = *Instantiate(*original, pose.position, pose.rotation).Get<GolfCart>();
    if (deliverHome) cart.transform.SetPosition(cart.ServerLandingSpotNear(pose, old));
    // Set before Spawn, so that the cart is never spawned without its id and tier.
    cart.ServerInitAsUpgrade(old->CartId(), tier);
    NetworkServer::Spawn(cart.gameObject);

    // Comes after Spawn, because a bed refuses items until its slot list has been filled on server
    // start.
    MoveCargo(*old, cart, deliverHome);
    // Home may be far from where the old cart stood, and the cargo should arrive with the cart
    // instead of flying after it.
    if (deliverHome)
        for (CartCargoBed* bed : cart.Beds()) bed->ServerSnapCargoAfterTeleport();
    Destroy(old->gameObject);
    return &cart;
}
