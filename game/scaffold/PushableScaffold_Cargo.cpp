#include "engine/math/Shapes.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/character/Mover.h"
#include "game/player/Player.h"
#include "game/scaffold/PushableScaffold.h"

// Characters ride along by themselves. Loose things get the deck's changes in speed, so that they neither slip nor
// are thrown off.
void PushableScaffold::CarryLooseItems(Vector3 goalPosition, Quaternion goalRotation, float deltaTime) {
    Motion before = std::exchange(
        _motion, {_mover->Position(), goalPosition, goalRotation * _mover->Rotation().Inverse()});
    if (!carryBoundsBox || (before.IsStill() && _motion.IsStill())) return;

    const Transform& box = carryBoundsBox->transform;
    Collider* found[64];
    size_t count = Physics::OverlapBox(box.ToWorldPoint(carryBoundsBox->Center()),
                                       carryBoundsBox->Size() * 0.5f * box.WorldScale(), box.Rotation(),
                                       found, Layers::All, Physics::Triggers::Ignore);
    std::vector<Rigidbody*> carried;
    for (Collider* collider : std::span(found, count)) {
        Rigidbody* body = collider->Body();
        if (!body || body->IsKinematic() || body->transform.IsUnder(transform) ||
            body->gameObject.GetInParents<Player>() || std::ranges::find(carried, body) != carried.end())
            continue;
        carried.push_back(body);
        Vector3 place = body->Position();
        Vector3 gained = _motion.WayOf(place) - before.WayOf(before.Back(place));
        body->SetVelocity(body->Velocity() + gained / deltaTime);
        if (_motion.IsStill()) continue;
        body->WakeUp();
    }
}

// Two boxes are separate if they are separate along one of their axes, or along the cross product of two.
bool PushableScaffold::CarryBoxOverlaps(const Bounds& bounds) const {
    if (!carryBoundsBox) return false;
    const Transform& box = carryBoundsBox->transform;
    Vector3 half = carryBoundsBox->Size() * 0.5f, extents = bounds.Extents();
    Vector3 between = bounds.Center() - box.ToWorldPoint(carryBoundsBox->Center());
    Vector3 own[] = {box.ToWorldVector({half.x, 0, 0}), box.ToWorldVector({0, half.y, 0}),
                     box.ToWorldVector({0, 0, half.z})};
    static constexpr Vector3 world[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    auto separates = [&](Vector3 axis) {
        axis = axis.Normalized();
        float reach = Abs(axis.x) * extents.x + Abs(axis.y) * extents.y + Abs(axis.z) * extents.z;
        for (Vector3 side : own) reach += Abs(Dot(axis, side));
        return Abs(Dot(axis, between)) > reach;
    };
    for (int i = 0; i < 3; ++i) {
        if (separates(own[i]) || separates(world[i])) return false;
        for (Vector3 axis : world)
            if (separates(Cross(own[i], axis))) return false;
    }
    return true;
}
