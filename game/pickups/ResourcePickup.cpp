/*
 * Gives a resting piece its outline and shadow, and answers questions about its colliders and
 * about gathering it by hand.
 */
#include "game/pickups/ResourcePickup.h"

#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"
#include "game/effects/HoverOutlineTarget.h"
#include "game/effects/LyingShadow.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/IDepositable.h"
#include "game/player/items/PlayerItemHolder.h"

COMPONENT_CLASS(ResourcePickup) {}

void ResourcePickup::Awake() {
    HoverOutlineTarget::EnsureOn(gameObject);
    LyingShadow::EnsureOn(gameObject);
}

const std::vector<Ref<Collider>>& ResourcePickup::Colliders() {
    // Gathered once, at the first call; colliders added later aren't seen.
    if (!_gathered)
        for (Collider* collider : gameObject.GetAllInChildren<Collider>(true)) _colliders.push_back(collider);
    _gathered = true;
    return _colliders;
}

Bounds ResourcePickup::GetWorldBounds() {
    std::optional<Bounds> bounds;
    for (const auto& collider : Colliders()) {
        if (!collider || !collider->IsActive()) continue;
        // Starts from the first collider's box, since an empty one at the origin would stretch the
        // result.
        if (!bounds) bounds = collider->GetBounds();
        bounds->Encapsulate(collider->GetBounds());
    }
    // With no active collider, an empty box at the piece's position.
    return bounds.value_or(Bounds::Around(transform.Position(), {}));
}

Tips::Tip ResourcePickup::WhyNot(const PlayerItemHolder& hands) const {
    // A null item casts to null, so empty hands get the same hint as an unsuitable item.
    return {dynamic_cast<const IDepositable*>(hands.CurrentItem()) ? "" : "Info_NeedsBucket"};
}
