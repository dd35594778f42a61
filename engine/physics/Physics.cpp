/*
 * Answers questions about the world: what a ray or a moving sphere hits, what overlaps a shape,
 * and how far two colliders are inside each other. Casts go through a Caster and overlaps through
 * Simulation::Overlap; both sync the simulation, let its tree pick candidates, filter these by
 * layer and trigger, and then test the exact shapes. Results go into the caller's span, whose size
 * limits how many are found.
 */
#include "engine/physics/Physics.h"

#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Simulation.h"

#include <algorithm>

Rigidbody* RaycastHit::Body() const { return collider ? collider->Body() : nullptr; }

namespace {

using Physics::Triggers;

// Farther than any world reaches, and still a number that can be calculated with.
constexpr float Farthest = 1e5f;

// Bit n of the mask stands for layer n, so a mask of 4 lets only layer 2 through.
bool Counts(const Collider& collider, uint32_t layers, Triggers triggers) {
    return (layers >> collider.gameObject.Layer() & 1) &&
           (triggers == Triggers::Hit || !collider.IsTrigger());
}
}

// Holds the state of a single query. Searching changes the direction and shortens maxDistance, so
// each query needs a new one.
struct Caster {
    Vector3 origin, direction;
    float maxDistance;
    uint32_t layers;
    Triggers triggers;
    float radius = 0; // 0: a ray
    Physics::StartTouches atStart = Physics::StartTouches::Leave;

    bool Nearest(const Physics::Filter& filter, RaycastHit* hit = nullptr) {
        bool found = false;
        ForEachHit([&](const RaycastHit& each) {
            // A rejected hit doesn't shorten the path, so what lies behind it can still be found.
            if (filter && !filter(each)) return;
            found = true;
            // With the path cut to each accepted hit, later ones can't be farther away, so the
            // last one stored is the nearest.
            maxDistance = hit ? each.distance : -1; // without `hit`, any will do
            if (hit) *hit = each;
        });
        return found;
    }

    // Hits arrive in the order of the search, not by distance, and a full span ends it. So if
    // there are more hits than room, those kept need not be the nearest; with an empty span the
    // result is 0.
    size_t All(std::span<RaycastHit> hits) {
        size_t count = 0;
        ForEachHit([&](const RaycastHit& each) {
            if (count < hits.size()) hits[count++] = each;
            if (count == hits.size()) maxDistance = -1; // no farther
        });
        return count;
    }

private:
    // With each collider's nearest hit. The visitor can shorten the path.
    template <class Visit>
    void ForEachHit(Visit&& visit) {
        Simulation& simulation = Prepare();
        simulation.OnPath(origin, direction, maxDistance, radius, [&](Collider& collider) {
            if (!Counts(collider, layers, triggers)) return;
            SurfaceHit surface;
            // The cast must not look beyond the path that is left, which earlier hits may have
            // shortened.
            surface.distance = maxDistance;
            if (!Cast(simulation, collider, surface)) {
                // The cast found nothing, but the sphere may touch the collider where it starts.
                // That counts only if the caller asked for it.
                if (atStart == Physics::StartTouches::Leave ||
                    !Touches(Simulation::ShapeOf(collider), Convex::Sphere(origin, radius)))
                    return;
                // There is no surface point for such a hit, so it gets distance 0, the origin, a
                // normal against the direction and no triangle.
                surface = {0, origin, -direction, {}, -1};
            }
            visit({&collider, surface.point, surface.normal, surface.distance, surface.uv, surface.triangle});
        });
    }
    Simulation& Prepare() {
        // With length 1, distances along the path are real lengths, whatever length the caller's
        // direction had.
        direction = direction.Normalized();
        // A zero direction also comes from a Linecast between two equal points.
        if (direction == Vector3() || !IsFinite(direction) || !IsFinite(origin))
            maxDistance = -1; // hits nothing
        maxDistance = Min(maxDistance, Farthest);
        Simulation& simulation = Simulation::Current();
        // Brings the tree up to date before it is searched.
        simulation.Sync();
        return simulation;
    }
    bool Cast(Simulation& simulation, Collider& collider, SurfaceHit& surface) {
        const Shape& shape = Simulation::ShapeOf(collider);
        // The setting for back faces applies to rays only; a sphere cast takes no notice of it.
        return radius == 0 ? CastRay(shape, origin, direction, simulation.hitBackFaces, surface)
                           : CastConvex(shape, Convex::Sphere(origin, radius), direction, surface);
    }
};

size_t Simulation::Overlap(const Convex& body, std::span<Collider*> found, uint32_t layers, bool triggers,
                           const Collider* except) {
    // A position that isn't finite can't be looked up in the tree, so it overlaps nothing.
    if (!IsFinite(body.origin)) return 0;
    Sync();
    size_t count = 0;
    Bounds bounds = body.GetBounds();
    InBox(bounds, [&](Collider& collider) {
        // Once the span is full, the rest is skipped without an exact test; an empty span finds
        // nothing.
        if (count == found.size() || &collider == except) return;
        if (!Counts(collider, layers, triggers ? Triggers::Hit : Triggers::Ignore)) return;
        const Shape& shape = ShapeOf(collider);
        // Comparing bounds is cheap and saves many exact tests.
        if (shape.bounds.Intersects(bounds) && Touches(shape, body)) found[count++] = &collider;
    });
    return count;
}

namespace {
size_t OverlapAll(const Convex& body, std::span<Collider*> found, uint32_t layers, Triggers triggers) {
    return Simulation::Current().Overlap(body, found, layers, triggers == Triggers::Hit);
}

// The ends are the centres of the round caps: from y = 0 to y = 2 with radius 0.5, the capsule
// reaches from -0.5 to 2.5.
Convex CapsuleBetween(Vector3 end0, Vector3 end1, float radius) {
    return Convex::Capsule((end0 + end1) * 0.5f, (end1 - end0) * 0.5f, radius);
}
}

namespace Physics {

Vector3 Gravity() { return Simulation::Current().gravity; }

bool Raycast(Vector3 origin, Vector3 direction, RaycastHit& hit, float maxDistance, uint32_t layers,
             Triggers triggers, const Filter& filter) {
    return Caster{origin, direction, maxDistance, layers, triggers}.Nearest(filter, &hit);
}

bool Raycast(Vector3 origin, Vector3 direction, float maxDistance, uint32_t layers, Triggers triggers,
             const Filter& filter) {
    return Caster{origin, direction, maxDistance, layers, triggers}.Nearest(filter);
}

size_t RaycastAll(Vector3 origin, Vector3 direction, std::span<RaycastHit> hits, float maxDistance,
                  uint32_t layers, Triggers triggers) {
    return Caster{origin, direction, maxDistance, layers, triggers}.All(hits);
}

bool Linecast(Vector3 from, Vector3 to, RaycastHit& hit, uint32_t layers, Triggers triggers) {
    // The difference gives only the direction, as the cast normalises it; the length of the way is
    // passed separately.
    return Raycast(from, to - from, hit, Distance(from, to), layers, triggers);
}

bool Linecast(Vector3 from, Vector3 to, uint32_t layers, Triggers triggers, const Filter& filter) {
    return Raycast(from, to - from, Distance(from, to), layers, triggers, filter);
}

bool SphereCast(Vector3 origin, float radius, Vector3 direction, RaycastHit& hit, float maxDistance,
                uint32_t layers, Triggers triggers, const Filter& filter, StartTouches atStart) {
    return Caster{origin, direction, maxDistance, layers, triggers, radius, atStart}.Nearest(filter, &hit);
}

size_t SphereCastAll(Vector3 origin, float radius, Vector3 direction, std::span<RaycastHit> hits,
                     float maxDistance, uint32_t layers, Triggers triggers, StartTouches atStart) {
    return Caster{origin, direction, maxDistance, layers, triggers, radius, atStart}.All(hits);
}

void SortByDistance(std::span<RaycastHit> hits) {
    // Hits at the same distance keep their order.
    std::stable_sort(hits.begin(), hits.end(),
                     [](const RaycastHit& a, const RaycastHit& b) { return a.distance < b.distance; });
}

size_t OverlapSphere(Vector3 center, float radius, std::span<Collider*> found, uint32_t layers,
                     Triggers triggers) {
    return OverlapAll(Convex::Sphere(center, radius), found, layers, triggers);
}

size_t OverlapBox(Vector3 center, Vector3 halfSize, Quaternion rotation, std::span<Collider*> found,
                  uint32_t layers, Triggers triggers) {
    return OverlapAll(Convex::Box(center, rotation, halfSize), found, layers, triggers);
}

size_t OverlapCapsule(Vector3 end0, Vector3 end1, float radius, std::span<Collider*> found, uint32_t layers,
                      Triggers triggers) {
    return OverlapAll(CapsuleBetween(end0, end1, radius), found, layers, triggers);
}

bool CheckSphere(Vector3 center, float radius, uint32_t layers, Triggers triggers) {
    // One slot is enough for a yes or no, and no exact test follows once it is taken.
    Collider* found;
    return OverlapSphere(center, radius, {&found, 1}, layers, triggers) > 0;
}

bool CheckBox(Vector3 center, Vector3 halfSize, Quaternion rotation, uint32_t layers, Triggers triggers) {
    Collider* found;
    return OverlapBox(center, halfSize, rotation, {&found, 1}, layers, triggers) > 0;
}

bool CheckCapsule(Vector3 end0, Vector3 end1, float radius, uint32_t layers, Triggers triggers) {
    Collider* found;
    return OverlapCapsule(end0, end1, radius, {&found, 1}, layers, triggers) > 0;
}

bool ComputePenetration(const Collider& a, Vector3 positionA, Quaternion rotationA, const Collider& b,
                        Vector3 positionB, Quaternion rotationB, Vector3& direction, float& distance) {
    // Shapes are built for the given poses, so the colliders need not be there, and layers and
    // ignored pairs play no part.
    Shape shapeA = Simulation::ShapeOf(a, positionA, rotationA),
          shapeB = Simulation::ShapeOf(b, positionB, rotationB);
    // Separate needs a solid shape as its first argument, so two shapes that aren't solid give no
    // result.
    if (!shapeA.bounds.Intersects(shapeB.bounds) || (!shapeA.IsSolid() && !shapeB.IsSolid())) return false;
    Separation way = shapeA.IsSolid() ? Separate(shapeA.convex, shapeB) : Separate(shapeB.convex, shapeA);
    // Negative means overlap, so -0.2 is reported as 0.2, while merely touching at 0 returns false
    // and leaves both outputs as they were.
    if (way.distance >= 0) return false;
    // If b had to go first, the normal is the other way round and is turned back to suit a.
    direction = shapeA.IsSolid() ? way.normal : -way.normal;
    distance = -way.distance;
    return true;
}

void IgnoreCollision(Collider& a, Collider& b, bool ignore) { Simulation::Current().Ignore(a, b, ignore); }

bool IsIgnored(const Collider& a, const Collider& b) { return Simulation::IsIgnored(a, b); }

// Holds the setting for as long as this object lives. The previous value is kept and put back, so
// these can be nested if they end in reverse order.
HitBackFaces::HitBackFaces(bool hit) : _before(std::exchange(Simulation::Current().hitBackFaces, hit)) {}

HitBackFaces::~HitBackFaces() { Simulation::Current().hitBackFaces = _before; }
}
