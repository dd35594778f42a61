#include "game/fleet/carts/CargoColliders.h"

#include "engine/base/OrderedMap.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/Collider.h"
#include "game/player/items/HeldItem.h"

namespace {
// Which of an item's colliders are solid by nature. Two beds can briefly hold the same item, when one hands it over.
using Solids = std::vector<Ref<Collider>>;
PeerLocal<OrderedMap<Ref<const HeldItem>, Solids>> s_solids;
constexpr size_t PruneAbove = 32;

const Solids& SolidsOf(const HeldItem& item) {
    if (const Solids* known = s_solids->Find(item)) return *known;
    if (s_solids->Size() > PruneAbove)
        for (auto& [each, solids] : *s_solids)
            if (!each) s_solids->Erase(each);
    Solids& solids = (*s_solids)[item];
    for (Collider* collider : item.gameObject.GetAllInChildren<Collider>(true))
        if (!collider->IsTrigger()) solids.emplace_back(collider);
    return solids;
}
}

void CargoColliders::SetSolid(const HeldItem& item, bool solid) {
    for (const Ref<Collider>& collider : SolidsOf(item))
        if (collider) collider->SetTrigger(!solid);
}
