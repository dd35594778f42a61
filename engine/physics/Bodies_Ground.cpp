// Keeps bodies out of the ground and of thin things, and frees them when the ground grows over them.
#include "engine/physics/Bodies.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/Simulation.h"
#include "engine/physics/bullet/BulletShapes.h"

#include <algorithm>
#include <btBulletDynamicsCommon.h>

static bool MayTouch(const Simulation& simulation, const std::vector<Collider*>& parts,
                     const Collider& other) {
    return std::any_of(parts.begin(), parts.end(), [&](Collider* part) {
        return !part->IsTrigger() && simulation.MayTouch(*part, other);
    });
}

// How far the shape reaches from the centre of mass in that direction.
static float Reach(const btRigidBody& body, Vector3 direction) {
    btVector3 local = ToBullet(direction) * body.getWorldTransform().getBasis();
    auto* shape = static_cast<const btCompoundShape*>(body.getCollisionShape());
    float reach = 0;
    for (int i = 0; i < shape->getNumChildShapes(); ++i) {
        if (!shape->getChildShape(i)->isConvex()) continue;
        auto* part = static_cast<const btConvexShape*>(shape->getChildShape(i));
        const btTransform& pose = shape->getChildTransform(i);
        reach = Max(reach, local.dot(pose * part->localGetSupportingVertex(local * pose.getBasis())));
    }
    return reach;
}

// A fast body may have passed through something. If its middle met anything on the way, the body is put where
// its shape just touches that, and the next step makes it bounce.
void Bodies::StopAtThinThings(Rigidbody& body, Vector3 from) {
    btRigidBody& bullet = *body._body;
    Vector3 way = FromBullet(bullet.getWorldTransform().getOrigin()) - from;
    btVector3 low, high;
    body._shape->getAabb(btTransform::getIdentity(), low, high);
    float radius = Min(high.x() - low.x(), Min(high.y() - low.y(), high.z() - low.z())) * 0.1f;
    float distance = way.Length();
    if (distance < radius || radius <= 0) return;

    SurfaceHit hit;
    hit.distance = distance;
    Vector3 direction = way / distance;
    Convex sphere = Convex::Sphere(from, radius);
    bool stopped = false;
    _simulation.OnPath(from, direction, hit.distance, radius, [&](Collider& collider) {
        if (collider._isTrigger || collider._body == &body) return;
        if (collider._body && !collider._body->IsKinematic()) return; // moving things meet anyway
        stopped |= MayTouch(_simulation, body._colliders, collider) &&
                   CastConvex(collider._shape, sphere, direction, hit);
    });
    if (!stopped) return;
    constexpr float Overlap = 0.005f;
    float head = Max(-Dot(direction, hit.normal), 0.1f);
    float back = (Reach(bullet, -hit.normal) - Overlap - radius) / head;
    bullet.getWorldTransform().setOrigin(
        ToBullet(from + direction * Clamp(hit.distance - back, 0.0f, distance)));
    bullet.setInterpolationWorldTransform(bullet.getWorldTransform());
}

// Where a ray first meets something that doesn't move and that the body can touch.
bool Bodies::MeetsGround(const Rigidbody& body, Vector3 start, Vector3 direction, bool backFaces,
                         SurfaceHit& hit) {
    bool met = false;
    auto meet = [&](Collider& collider) {
        met |= !collider._isTrigger && MayTouch(_simulation, body._colliders, collider) &&
               CastRay(collider._shape, start, direction, backFaces, hit);
    };
    _simulation.OnPath(start, direction, hit.distance, 0, meet, Simulation::Find::Standing);
    return met;
}

// Whatever a body's size and speed, its centre never enters unmoving things: it stays on the part of its way
// that was free, and contacts push the rest of it out. The check starts a little behind the centre, which can
// be on the surface.
bool Bodies::KeepOutside(Rigidbody& body, Vector3 from) {
    constexpr float behind = 0.01f, gap = 0.005f;
    btRigidBody& bullet = *body._body;
    Vector3 way = FromBullet(bullet.getWorldTransform().getOrigin()) - from;
    float distance = way.Length();
    if (distance < 1e-6f) return false;

    Vector3 direction = way / distance, start = from - direction * behind;
    SurfaceHit hit;
    hit.distance = distance + behind;
    if (!MeetsGround(body, start, direction, false, hit)) return false;

    float steepness = Max(-Dot(direction, hit.normal), 0.1f);
    float free = Max(hit.distance - behind - gap / steepness, 0.0f);
    bullet.getWorldTransform().setOrigin(ToBullet(from + direction * free));
    bullet.setInterpolationWorldTransform(bullet.getWorldTransform());
    Vector3 velocity = FromBullet(bullet.getLinearVelocity());
    bullet.setLinearVelocity(ToBullet(velocity - hit.normal * Min(Dot(velocity, hit.normal), 0.0f)));
    return true;
}

// Ground that has grown over a body's centre only shows it the backs of its faces. Near the surface, the body
// comes out, upwards if it can; deeper down, it is held until the ground changes again.
void Bodies::FreeFromGround(Rigidbody& body) {
    constexpr float sight = 50, rise = 1, aside = 0.5f, gap = 0.02f;
    body._buried = false;
    Vector3 center = body._position + body._rotation * body._simulatedCenter;
    Vector3 out;
    float nearest = aside;
    int backs = 0;
    for (Vector3 direction : {Vector3(0, 1, 0), Vector3(0, -1, 0), Vector3(1, 0, 0), Vector3(-1, 0, 0),
                              Vector3(0, 0, 1), Vector3(0, 0, -1)}) {
        SurfaceHit hit;
        hit.distance = sight;
        if (!MeetsGround(body, center, direction, true, hit)) continue;
        if (Dot(hit.normal, direction) <= 0) return;
        ++backs;
        bool up = direction.y > 0;
        if (hit.distance > (up ? rise : nearest)) continue;
        nearest = up ? 0 : hit.distance;
        out = direction * (hit.distance + gap);
    }
    if (backs < 3) return;
    if (out == Vector3())
        body._buried = true;
    else
        Place(body, body._position + out, body._rotation);
}
