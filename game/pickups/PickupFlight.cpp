/*
 * Animates a claimed piece with a tween on the piece itself, which is destroyed when the tween is
 * done.
 */
#include "game/pickups/PickupFlight.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Tween.h"
#include "engine/physics/Collider.h"
#include "game/pickups/ResourcePickup.h"

void FlyPickup(ResourcePickup& pickup, GameObject* target, float seconds, float arcHeight,
               std::function<void()> arrive) {
    // Nothing can bump into the piece or hit it on its way.
    for (const auto& collider : pickup.Colliders())
        if (collider) Destroy(*collider);
    Ref<GameObject> piece = pickup.gameObject;
    Vector3 from = piece->transform.Position(), to = from, size = piece->transform.LocalScale();
    auto step = [=, target = Ref<GameObject>(target), arrive = std::move(arrive)](float share) mutable {
        // `to` keeps the last known place in case the target goes.
        if (target) to = target->transform.Position();
        Vector3 place = Lerp(from, to, share);
        // Halfway, the sine is 1 and the piece is exactly `arcHeight` above the higher end.
        place.y += Sin(Pi * share) * (arcHeight + Max(from.y, to.y) - place.y);
        piece->transform.SetPosition(place);
        // Full size up to a share of 0.75; at 0.9 it is 0.4 of that.
        piece->transform.SetLocalScale(size * Min(1, 4 * (1 - share)));
        if (share >= 0.9f && arrive) std::exchange(arrive, nullptr)();
    };
    StartTween(*piece, seconds, std::move(step),
               {.ease = Ease::OutQuad, .done = [piece] { Destroy(*piece); }});
}
