#include "game/player/motor/Ladder.h"

#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/player/motor/GroundLayers.h"

COMPONENT_CLASS(Ladder) {}

void Ladder::Awake() {
    if (auto* own = gameObject.Get<Collider>()) _colliders.emplace_back(own);
    Transform* parent = transform.Parent();
    if (auto* frame = parent ? parent->gameObject.Get<Collider>() : nullptr) _colliders.emplace_back(frame);
}

Vector3 Ladder::FaceNormal() const { return transform.Forward(); }

Ladder* Ladder::Find(Vector3 origin, Vector3 direction, float distance) {
    auto ladderAt = [](const RaycastHit& hit) { return hit.collider->gameObject.GetInParents<Ladder>(); };
    auto counts = [&](const RaycastHit& hit) { return !hit.collider->IsTrigger() || ladderAt(hit); };
    RaycastHit hit;
    bool hits =
        Physics::Raycast(origin, direction, hit, distance, FirmLayers(), Physics::Triggers::Hit, counts);
    return hits ? ladderAt(hit) : nullptr;
}
