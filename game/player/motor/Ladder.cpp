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
    RaycastHit hits[8];
    size_t count = Physics::RaycastAll(origin, direction, hits, distance, FirmLayers());
    Physics::SortByDistance({hits, count});
    for (size_t i = 0; i < count; ++i) {
        if (auto* ladder = hits[i].collider->gameObject.GetInParents<Ladder>()) return ladder;
        if (!hits[i].collider->IsTrigger()) return nullptr;
    }
    return nullptr;
}
