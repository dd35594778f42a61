#include "game/facility/Doorway.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Time.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"

bool AnyPlayerInDoorway(const Collider* doorway) {
    if (!doorway) return false;
    Bounds bounds = doorway->GetBounds();
    for (Player* player : GameManager::GetAllPlayerCharacters())
        if (bounds.Contains(player->WorldPosition())) return true;
    return false;
}

static void PushAside(const BoxCollider& doorway) {
    constexpr float Speed = 2, HalfThickness = 0.15f; // the door's
    const Transform& way = doorway.transform;
    Vector3 half = way.WorldScale() * doorway.Size() / 2;
    half.z = HalfThickness;
    Collider* found[64];
    size_t count = Physics::OverlapBox(way.Position(), half, way.Rotation(), found, Layers::Mask({"Items"}),
                                       Physics::Triggers::Ignore);
    for (Collider* part : std::span(found, count)) {
        auto* body = part->gameObject.GetInParents<Rigidbody>();
        if (!body) continue;
        float speed = way.ToLocalPoint(body->CenterOfMass()).z < 0 ? -Speed : Speed;
        body->SetVelocity(way.Forward() * speed + Vector3::Up() * body->Velocity().y);
    }
}

Routine ClearThreshold(Ref<Collider> doorway) {
    constexpr double Longest = 1;
    for (double end = Time::Now() + Longest; Time::Now() < end; co_await NextFrame{})
        if (auto* box = doorway ? doorway->gameObject.Get<BoxCollider>() : nullptr) PushAside(*box);
}
