#include "engine/physics/Simulation.h"

#include "engine/jobs/Workers.h"
#include "engine/objects/FrameOrder.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/bullet/BulletShapes.h"
#include "engine/physics/bullet/BulletWorld.h"
#include "engine/physics/shapes/MeshShape.h"

#include <algorithm>

namespace {

PeerLocal<Simulation> s_simulation;

FrameHook s_install(FrameStep::InstallColliders, "Physics", [] {
    s_simulation->InstallMeshes();
    s_simulation->ShowBodies();
});
FrameHook s_step(FrameStep::Simulate, "Physics", [] { s_simulation->Step(); });
FrameHook s_draw(FrameStep::DrawnPoses, "Physics", [] { s_simulation->DrawBodies(); });
FrameHook s_installLate(FrameStep::LateColliders, "Physics", [] { s_simulation->InstallMeshes(); });

btTransform ToBullet(Vector3 position, Quaternion rotation) {
    return btTransform(btQuaternion(rotation.x, rotation.y, rotation.z, rotation.w), ToBullet(position));
}

btDbvtVolume VolumeOf(const Bounds& bounds) {
    return btDbvtVolume::FromMM(ToBullet(bounds.min), ToBullet(bounds.max));
}

}

Simulation& Simulation::Current() { return *s_simulation; }

Simulation::Simulation() {
    for (int layer = 0; layer < 32; ++layer) _touched[size_t(layer)] = Layers::TouchedBy(layer);
    world = std::make_unique<BulletWorld>(*this);
}

Simulation::~Simulation() = default;

// Who touches whom

bool Simulation::MayTouch(const Collider& a, const Collider& b) const {
    return (_touched[size_t(a.gameObject.Layer())] >> b.gameObject.Layer() & 1) && !IsIgnored(a, b);
}

bool Simulation::IsIgnored(const Collider& a, const Collider& b) {
    return std::find(a._ignored.begin(), a._ignored.end(), &b) != a._ignored.end();
}

// The collider of that object that a contact names.
Collider* Simulation::PartOf(const btCollisionObject& object, int instanceId) {
    Rigidbody* body = BodyOf(object);
    if (!body) return static_cast<Collider*>(object.getUserPointer());
    for (Collider* collider : body->_colliders)
        if (collider->InstanceId() == instanceId) return collider;
    return nullptr;
}

// Both know each other, until one of them is destroyed.
void Simulation::Ignore(Collider& a, Collider& b, bool ignore) {
    if (&a == &b || IsIgnored(a, b) == ignore) return;
    for (auto [one, other] : {std::pair(&a, &b), {&b, &a}}) {
        if (ignore)
            one->_ignored.push_back(other);
        else
            std::erase(one->_ignored, other);
    }
    for (Collider* collider : {&a, &b})
        if (Rigidbody* body = collider->_body; body && !body->IsKinematic()) PutIntoWorld(*body);
}

bool Simulation::MayTouch(const btCollisionObject& a, const btCollisionObject& b) const {
    auto any = [](const btCollisionObject& object, auto&& test) {
        Rigidbody* body = BodyOf(object);
        if (!body) return bool(test(*static_cast<const Collider*>(object.getUserPointer())));
        if (!body->detectCollisions) return false;
        return std::any_of(body->_colliders.begin(), body->_colliders.end(),
                           [&](Collider* collider) { return test(*collider); });
    };
    return any(a, [&](const Collider& partA) {
        return any(b, [&](const Collider& partB) { return MayTouch(partA, partB); });
    });
}

// Colliders

const Shape& Simulation::ShapeOf(const Collider& collider) { return collider._shape; }

Shape Simulation::ShapeOf(const Collider& collider, Vector3 position, Quaternion rotation) {
    return collider.ShapeAt(position, rotation, collider.transform.WorldScale());
}

Rigidbody* Simulation::FindBody(const Collider& collider) {
    for (const Transform* place = &collider.transform; place; place = place->Parent())
        if (Rigidbody* body = place->gameObject.Get<Rigidbody>(); body && body->_active) return body;
    return nullptr;
}

void Simulation::Add(Collider& collider) {
    if (collider._leaf) return;
    collider.transform.Watch(true);
    Attach(collider);
}

void Simulation::Remove(Collider& collider) {
    if (!collider._leaf) return;
    Detach(collider);
    collider._seen = false;
}

void Simulation::Reshape(Collider& collider) {
    Detach(collider);
    Attach(collider);
}

// Gives the collider its shape, its place in the tree, and its part in the simulation.
void Simulation::Attach(Collider& collider) {
    const Transform& transform = collider.transform;
    Rigidbody* body = collider._character ? nullptr : FindBody(collider);
    collider._body = body;
    collider._scale = transform.WorldScale();
    if (collider._isTrigger) triggers.push_back(&collider);
    if (body || collider._character) moving.push_back(&collider);
    if (body) {
        Quaternion toBody = body->transform.Rotation().Inverse();
        collider._localPosition = toBody * (transform.Position() - body->transform.Position());
        collider._localRotation = toBody * transform.Rotation();
        body->_colliders.push_back(&collider);
        body->_shapeStale = true;
        PutInTree(collider);
        return;
    }

    if (!collider._driven) {
        collider._localPosition = transform.Position();
        collider._localRotation = transform.Rotation();
    }
    PutInTree(collider);
    if (collider._isTrigger) return;
    btCollisionShape* shape = MakeBulletShape(collider._shape);
    if (!shape) return;
    btTransform pose = PoseOfBulletShape(collider._shape);
    shape->setUserPointer(&collider);
    btRigidBody* mover = nullptr;
    if (collider._character)
        mover = new btRigidBody(btRigidBody::btRigidBodyConstructionInfo(0, nullptr, shape));
    btCollisionObject* standing = mover ? mover : new btCollisionObject;
    standing->setCollisionShape(shape);
    standing->setWorldTransform(pose);
    standing->setInterpolationWorldTransform(pose);
    Mark(*standing, collider);
    standing->setCollisionFlags(
        (mover ? btCollisionObject::CF_KINEMATIC_OBJECT : btCollisionObject::CF_STATIC_OBJECT) |
        btCollisionObject::CF_CUSTOM_MATERIAL_CALLBACK);
    if (mover) {
        world->addRigidBody(mover);
    } else {
        standing->forceActivationState(ISLAND_SLEEPING);
        world->addCollisionObject(standing);
    }
    collider._standing = standing;
    WakeAround(collider._shape.bounds);
}

void Simulation::Detach(Collider& collider) {
    _tree.remove(collider._leaf);
    collider._leaf = nullptr;
    std::erase(triggers, &collider);
    if (collider._body || collider._character) std::erase(moving, &collider);
    if (Rigidbody* body = collider._body) {
        std::erase(body->_colliders, &collider);
        body->_shapeStale = true;
        collider._body = nullptr;
    }
    if (btCollisionObject* standing = collider._standing) {
        world->removeCollisionObject(standing);
        delete standing->getCollisionShape();
        delete standing;
        collider._standing = nullptr;
    }
    if (!collider._isTrigger) WakeAround(collider._shape.bounds);
}

void Simulation::PutInTree(Collider& collider) {
    Vector3 position = collider._localPosition;
    Quaternion rotation = collider._localRotation;
    if (Rigidbody* body = collider._body) {
        position = body->_position + body->_rotation * position;
        rotation = body->_rotation * rotation;
    }
    collider._shape = collider.ShapeAt(position, rotation, collider._scale);
    btDbvtVolume volume = VolumeOf(collider._shape.bounds);
    if (!collider._leaf) {
        collider._leaf = _tree.insert(volume, &collider);
        ++_newLeaves;
    } else {
        constexpr float margin = 0.05f; // spares most changes of the tree
        _tree.update(collider._leaf, volume, collider._body ? margin : 0);
    }
}

void Simulation::SyncCollider(Collider& collider) {
    if (!collider._leaf) return;
    const Transform& transform = collider.transform;
    if (collider._character) {
        if (transform.WorldScale() != collider._scale) return Reshape(collider);
        if (!collider._driven) MoveStanding(collider, transform.Position(), transform.Rotation());
        return;
    }
    Rigidbody* body = FindBody(collider);
    if (body != collider._body) return Reshape(collider);

    Vector3 position = transform.Position();
    Quaternion rotation = transform.Rotation();
    if (!body) {
        if (transform.WorldScale() != collider._scale) return Reshape(collider);
        return MoveStanding(collider, position, rotation);
    }
    // Below a body, only what exceeds the error of the arithmetic is a move.
    Quaternion toBody = body->transform.Rotation().Inverse();
    position = toBody * (position - body->transform.Position());
    rotation = toBody * rotation;
    constexpr float tolerance = 1e-8f;
    bool same = (position - collider._localPosition).SqrLength() < tolerance &&
                1 - Abs(Dot(rotation, collider._localRotation)) < 1e-6f &&
                (transform.WorldScale() - collider._scale).SqrLength() < tolerance;
    if (!same) Reshape(collider);
}

// Characters

void Simulation::BecomeCharacter(Collider& capsule) {
    if (capsule._leaf) Detach(capsule);
    capsule._character = true;
    if (capsule.IsActive()) Attach(capsule);
}

void Simulation::MoveCharacter(Collider& capsule, Vector3 position, Quaternion rotation, bool jumps) {
    capsule._driven = true;
    MoveStanding(capsule, position, rotation);
    if (!jumps) return;
    capsule._seen = false;
    if (capsule._standing)
        capsule._standing->setInterpolationWorldTransform(capsule._standing->getWorldTransform());
}

void Simulation::LetCharacterGo(Collider& capsule) {
    capsule._driven = false;
    SyncCollider(capsule);
}

void Simulation::MoveStanding(Collider& collider, Vector3 position, Quaternion rotation) {
    if (position == collider._localPosition && rotation == collider._localRotation) return;
    if (!IsFinite(position) || !IsFinite(rotation)) return;
    Bounds before = collider._shape.bounds;
    collider._localPosition = position;
    collider._localRotation = rotation;
    if (!collider._leaf) return;
    PutInTree(collider);
    btCollisionObject* standing = collider._standing;
    if (!standing) return;
    standing->setWorldTransform(PoseOfBulletShape(collider._shape));
    if (collider._character) return standing->activate(true);
    standing->setInterpolationWorldTransform(standing->getWorldTransform());
    world->updateSingleAabb(standing);
    WakeAround(before);
    WakeAround(collider._shape.bounds);
}

void Simulation::InstallMeshes() {
    if (waitingMeshes.empty()) return;
    std::vector<Ref<MeshCollider>> waiting;
    waiting.swap(waitingMeshes);
    std::erase_if(waiting, [](const auto& collider) { return !collider; });

    // All meshes are cooked side by side; installing them then finds the results.
    std::vector<std::shared_ptr<const MeshShape>> cooked(waiting.size());
    ParallelFor(int(waiting.size()), [&](int i) {
        const MeshCollider& collider = *waiting[size_t(i)];
        cooked[size_t(i)] = MeshShape::Cook(collider.GetMesh(), collider.IsConvex());
    });
    for (Ref<MeshCollider>& collider : waiting) collider->Install();
}

// Things that rest on what changes here must look anew.
void Simulation::WakeAround(const Bounds& bounds) {
    Bounds around = bounds;
    around.Expand(0.1f);
    InBox(around, [](Collider& collider) {
        if (collider._body && !collider._body->IsKinematic()) collider._body->WakeUp();
    });
}

// Bodies

void Simulation::Add(Rigidbody& body) {
    if (body._active) return;
    body._active = true;
    body.transform.Watch(true);
    Line(body);
    body._position = body._lastPosition = body._toldPosition = body._shownPosition =
        body.transform.Position();
    body._rotation = body._lastRotation = body._toldRotation = body._shownRotation =
        body.transform.Rotation();
    body._hasGoal = false;
    for (Collider* collider : body.gameObject.GetAllInChildren<Collider>())
        if (collider->_leaf) SyncCollider(*collider);
    btRigidBody& bullet = body.Bullet();
    Mark(bullet, body);
    RefreshShape(body);
    Place(body, body._position, body._rotation);
    PutIntoWorld(body);
}

void Simulation::Remove(Rigidbody& body) {
    if (!body._active) return;
    body._active = false;
    std::erase(_bodies, &body);
    body._depth = -1;
    for (Joint* joint : joints)
        if (joint->_other == &body || &joint->gameObject == &body.gameObject) joint->Unlink();
    world->removeRigidBody(body._body.get());
    body._body->clearForces();
    body._body->setLinearVelocity({0, 0, 0});
    body._body->setAngularVelocity({0, 0, 0});
    std::vector<Collider*> colliders = body._colliders;
    for (Collider* collider : colliders) Reshape(*collider); // part of a body above, or standing
}

// Bullet forgets who overlaps the body, and looks again.
void Simulation::PutIntoWorld(Rigidbody& body) {
    btRigidBody& bullet = *body._body;
    if (bullet.isInWorld()) world->removeRigidBody(&bullet);
    bullet.setCollisionFlags(btCollisionObject::CF_CUSTOM_MATERIAL_CALLBACK |
                             (body.IsKinematic() ? btCollisionObject::CF_KINEMATIC_OBJECT : 0));
    world->addRigidBody(&bullet);
    bullet.forceActivationState(ACTIVE_TAG);
    bullet.setDeactivationTime(0);
}

void Simulation::RefreshShape(Rigidbody& body) {
    body._shapeStale = false;
    body._simulatedMass = body.mass;
    btRigidBody& bullet = body.Bullet();
    bool kinematic = body.IsKinematic();

    // The parts, seen from the body's object, with their weights.
    struct Part {
        btCollisionShape* shape;
        btTransform pose;
        Solid solid;
    };
    std::vector<Part> parts;
    Solid whole;
    for (Collider* collider : body._colliders) {
        if (collider->_isTrigger) continue;
        Shape local = collider->ShapeAt(collider->_localPosition, collider->_localRotation, collider->_scale);
        if (!local.IsSolid() && !kinematic) continue;
        btCollisionShape* shape = MakeBulletShape(local);
        if (!shape) continue;
        shape->setUserPointer(collider);
        parts.push_back({shape, PoseOfBulletShape(local), SolidOf(local)});
        whole.volume += parts.back().solid.volume;
        whole.center += parts.back().solid.center * parts.back().solid.volume;
    }
    whole.center = whole.volume > 0 ? whole.center / whole.volume : Vector3();
    if (body._massCenterSet) whole.center = body._massCenter;
    bool sameCenter = whole.center == body._simulatedCenter;
    body._simulatedCenter = whole.center;

    // Bullet's frame is at the centre of mass.
    auto compound = std::make_unique<btCompoundShape>(parts.size() > 4);
    btVector3 inertia(0, 0, 0);
    for (Part& part : parts) {
        part.pose.getOrigin() -= ToBullet(whole.center);
        compound->addChildShape(part.pose, part.shape);
        if (kinematic) continue;
        float mass =
            body.mass * (whole.volume > 0 ? part.solid.volume / whole.volume : 1 / float(parts.size()));
        btVector3 own;
        part.shape->calculateLocalInertia(mass, own);
        const btMatrix3x3& turned = part.pose.getBasis();
        btVector3 offset = ToBullet(part.solid.center - whole.center);
        for (int axis = 0; axis < 3; ++axis) {
            for (int k = 0; k < 3; ++k) inertia[axis] += turned[axis][k] * turned[axis][k] * own[k];
            inertia[axis] += mass * (offset.length2() - offset[axis] * offset[axis]);
        }
    }
    if (parts.empty()) {
        compound->addChildShape(btTransform::getIdentity(), new btEmptyShape);
        inertia.setValue(1, 1, 1);
        inertia *= body.mass * 0.1f;
    }
    std::unique_ptr<btCompoundShape> old = std::move(body._shape);
    body._shape = std::move(compound);
    bullet.setCollisionShape(body._shape.get());
    if (old) FreeBulletShape(*old);

    // Setting no mass marks a body as standing; the flags say what it is.
    int flags = bullet.getCollisionFlags();
    bullet.setMassProps(kinematic ? 0 : Max(body.mass, 1e-4f), kinematic ? btVector3(0, 0, 0) : inertia);
    bullet.setCollisionFlags(flags);
    bullet.updateInertiaTensor();
    bullet.setWorldTransform(ToBullet(body._position + body._rotation * whole.center, body._rotation));
    if (!sameCenter) bullet.setInterpolationWorldTransform(bullet.getWorldTransform());
    if (body._active) PutIntoWorld(body);
}

// Puts the body there. A kinematic one that was moved gets its speed from the way.
void Simulation::Place(Rigidbody& body, Vector3 position, Quaternion rotation) {
    body._position = body._lastPosition = position;
    body._rotation = body._lastRotation = rotation;
    btRigidBody& bullet = body.Bullet();
    btTransform pose = ToBullet(position + rotation * body._simulatedCenter, rotation);
    bullet.setWorldTransform(pose);
    if (!body.IsKinematic()) bullet.setInterpolationWorldTransform(pose);
    if (bullet.isInWorld()) {
        bullet.activate(true);
        bullet.updateInertiaTensor();
    }
    FollowBody(body);
}

void Simulation::FollowBody(Rigidbody& body) {
    for (Collider* collider : body._colliders) PutInTree(*collider);
}

void Simulation::MoveNow(Rigidbody& body, Vector3 position, Quaternion rotation) {
    Vector3 from = body._position;
    Quaternion fromRotation = body._rotation;
    Place(body, position, rotation);
    body._lastPosition = from;
    body._lastRotation = fromRotation;
    Show(body, position, rotation);
}

// Gives the body its place in the list, where transforms are written in an order that suits the tree.
void Simulation::Line(Rigidbody& body) {
    int depth = 0;
    for (Transform* parent = body.transform.Parent(); parent; parent = parent->Parent()) ++depth;
    if (depth == body._depth) return;
    std::erase(_bodies, &body);
    body._depth = depth;
    auto place = std::upper_bound(_bodies.begin(), _bodies.end(), depth,
                                  [](int depth, Rigidbody* other) { return depth < other->_depth; });
    _bodies.insert(place, &body);
}

void Simulation::SyncBody(Rigidbody& body) {
    if (!body._active) return;
    Line(body);
    Vector3 position = body.transform.Position();
    Quaternion rotation = body.transform.Rotation();
    if (body._driven || (position == body._shownPosition && rotation == body._shownRotation)) return;
    if (!IsFinite(position) || !IsFinite(rotation)) return Show(body, body._position, body._rotation);
    body._toldPosition = body._shownPosition = position;
    body._toldRotation = body._shownRotation = rotation;
    Place(body, position, rotation);
    if (!body.IsKinematic())
        for (Collider* collider : body._colliders) collider->_seen = false; // put there, it passed nothing
}

// Writes the transform and remembers what it then reads, to tell it from what code sets.
void Simulation::Show(Rigidbody& body, Vector3 position, Quaternion rotation) {
    body._toldPosition = position;
    body._toldRotation = rotation;
    body.transform.SetPose(position, rotation);
    body._shownPosition = body.transform.Position();
    body._shownRotation = body.transform.Rotation();
}

// A body that moves by itself is not taken along when the engine moves what it is below.
void Simulation::PutBackNested() {
    for (Rigidbody* body : _bodies) {
        if (body->_depth == 0 || (body->IsKinematic() && !body->_driven)) continue;
        const Transform& transform = body->transform;
        if (transform.Position() != body->_shownPosition || transform.Rotation() != body->_shownRotation)
            Show(*body, body->_toldPosition, body->_toldRotation);
    }
}

void Simulation::ShowCarrier(Transform& transform, Vector3 position, Quaternion rotation) {
    Sync();
    transform.SetPose(position, rotation);
    PutBackNested();
}

// The frame

void Simulation::Sync() {
    Transform::TakeMoved(_moved);
    if (!_moved.empty()) {
        // Bodies first: their colliders are seen from them.
        for (Transform* transform : _moved)
            for (Component* component : transform->gameObject.Components())
                if (component->GetClass().Is(Rigidbody::StaticClass()))
                    SyncBody(static_cast<Rigidbody&>(*component));
        for (Transform* transform : _moved)
            for (Component* component : transform->gameObject.Components())
                if (component->GetClass().Is(Collider::StaticClass()))
                    SyncCollider(static_cast<Collider&>(*component));
    }
    // Colliders that came in rows, as a scene's do, make a bad tree.
    if (_newLeaves > 64 && _newLeaves > _tree.m_leaves / 4) {
        _tree.optimizeTopDown();
        world->Balance();
        _newLeaves = 0;
    }
}

// Kinematic bodies that follow their transform need not be shown.
bool Simulation::MovesItself(const Rigidbody& body) {
    return !body.IsKinematic() || body._driven || body._position != body.transform.Position();
}

void Simulation::ShowBodies() {
    Sync();
    for (Rigidbody* body : _bodies) {
        body->_lastPosition = body->_position;
        body->_lastRotation = body->_rotation;
        if (body->interpolate && MovesItself(*body)) Show(*body, body->_position, body->_rotation);
    }
    PutBackNested();
}

void Simulation::Prepare(Rigidbody& body) {
    body._velocityBefore = body.Velocity();
    if (body._shapeStale || body.mass != body._simulatedMass) RefreshShape(body);
    btRigidBody& bullet = *body._body;
    if (body.IsKinematic()) {
        if (std::exchange(body._hasGoal, false)) MoveNow(body, body._goalPosition, body._goalRotation);
        return;
    }

    bullet.setGravity(body.useGravity ? ToBullet(gravity) : btVector3(0, 0, 0));
    if (!bullet.isActive()) return;

    // Forces were gathered with the axes that were free then.
    auto free = [](Vector3Int frozen) {
        return btVector3(frozen.x ? 0 : 1, frozen.y ? 0 : 1, frozen.z ? 0 : 1);
    };
    btVector3 force = bullet.getTotalForce(), torque = bullet.getTotalTorque();
    bullet.clearForces();
    bullet.setLinearFactor(free(body.freezePosition));
    bullet.setAngularFactor(free(body.freezeRotation));
    bullet.applyCentralForce(force);
    bullet.applyTorque(torque);
    bullet.setLinearVelocity(bullet.getLinearVelocity() * bullet.getLinearFactor() *
                             Clamp01(1 - body.drag * Time::FixedDelta));
    bullet.setAngularVelocity(bullet.getAngularVelocity() * bullet.getAngularFactor() *
                              Clamp01(1 - body.angularDrag * Time::FixedDelta));
}

void Simulation::Step() {
    Sync();
    for (Rigidbody* body : _bodies) Prepare(*body);
    for (Joint* joint : joints) joint->BeforeStep();
    world->setGravity(ToBullet(gravity));
    world->stepSimulation(Time::FixedDelta, 0);
    _tree.optimizeIncremental(1 + _tree.m_leaves / 256);

    for (Rigidbody* body : _bodies) {
        if (body->IsKinematic() || !body->_body->isActive()) continue;
        TakePose(*body);
        Show(*body, body->_position, body->_rotation);
    }
    PutBackNested();
}

void Simulation::TakePose(Rigidbody& body) {
    btRigidBody& bullet = *body._body;
    auto limit = [](const btVector3& velocity, float most) {
        float length = velocity.length();
        return length > most ? velocity * (most / length) : velocity;
    };
    bullet.setLinearVelocity(limit(bullet.getLinearVelocity(), body.maxSpeed));
    bullet.setAngularVelocity(limit(bullet.getAngularVelocity(), body.maxAngularSpeed));

    Vector3 from = body._position + body._rotation * body._simulatedCenter;
    auto take = [&] {
        btQuaternion rotation = bullet.getWorldTransform().getRotation();
        body._rotation = Quaternion(rotation.x(), rotation.y(), rotation.z(), rotation.w()).Normalized();
        body._position =
            FromBullet(bullet.getWorldTransform().getOrigin()) - body._rotation * body._simulatedCenter;
    };
    take();
    if (body.continuous) {
        StopAtThinThings(body, from);
        take();
    }
    FollowBody(body);
}

// A body that moved farther than its own size may have passed through something. It is put back to where its
// inner sphere meets that; the next step makes it bounce.
void Simulation::StopAtThinThings(Rigidbody& body, Vector3 from) {
    btRigidBody& bullet = *body._body;
    Vector3 way = FromBullet(bullet.getWorldTransform().getOrigin()) - from;
    btVector3 low, high;
    body._shape->getAabb(btTransform::getIdentity(), low, high);
    float radius = Min(high.x() - low.x(), Min(high.y() - low.y(), high.z() - low.z())) * 0.4f;
    float distance = way.Length();
    if (distance < radius || radius <= 0) return;

    SurfaceHit hit;
    hit.distance = distance;
    Vector3 direction = way / distance;
    Convex sphere = Convex::Sphere(from, radius);
    bool stopped = false;
    OnPath(from, direction, hit.distance, radius, [&](Collider& collider) {
        if (collider._isTrigger || collider._body == &body) return;
        if (collider._body && !collider._body->IsKinematic()) return; // moving things meet by themselves
        bool mayTouch = std::any_of(body._colliders.begin(), body._colliders.end(), [&](Collider* own) {
            return !own->_isTrigger && MayTouch(*own, collider);
        });
        stopped |= mayTouch && CastConvex(collider._shape, sphere, direction, hit);
    });
    if (!stopped) return;
    bullet.getWorldTransform().setOrigin(ToBullet(from + direction * hit.distance));
    bullet.setInterpolationWorldTransform(bullet.getWorldTransform());
}

void Simulation::DrawBodies() {
    Sync();
    float way = Clamp01(float((Time::Now() - Time::Fixed()) / double(Time::FixedDelta)));
    for (Rigidbody* body : _bodies) {
        if (!body->interpolate || !MovesItself(*body)) continue;
        Show(*body, Lerp(body->_lastPosition, body->_position, way),
             Slerp(body->_lastRotation, body->_rotation, way));
    }
    PutBackNested();
}
