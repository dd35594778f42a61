#include "engine/physics/Simulation.h"

#include "engine/jobs/Workers.h"
#include "engine/objects/Clocks.h"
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
    s_simulation->Sync();
    s_simulation->bodies.ShowAll();
});
FrameHook s_simulate(FrameStep::Simulate, "Physics", [] { s_simulation->Step(); });
FrameHook s_drawBodies(FrameStep::DrawnPoses, "Physics", [] {
    s_simulation->Sync();
    s_simulation->bodies.DrawAll();
});
FrameHook s_installLate(FrameStep::LateColliders, "Physics", [] { s_simulation->InstallMeshes(); });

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

// What touches what

bool Simulation::MayTouch(const Collider& a, const Collider& b) const {
    auto detects = [](const Collider& collider) {
        return !collider._body || collider._body->detectCollisions;
    };
    return (_touched[size_t(a.gameObject.Layer())] >> b.gameObject.Layer() & 1) && detects(a) && detects(b) &&
           !IsIgnored(a, b);
}

bool Simulation::IsIgnored(const Collider& a, const Collider& b) {
    return std::find(a._ignored.begin(), a._ignored.end(), &b) != a._ignored.end();
}

// The object's collider that a contact refers to.
Collider* Simulation::PartOf(const btCollisionObject& object, int instanceId) {
    Rigidbody* body = BodyOf(object);
    if (!body) return static_cast<Collider*>(object.getUserPointer());
    for (Collider* collider : body->_colliders)
        if (collider->InstanceId() == instanceId) return collider;
    return nullptr;
}

// Both know about each other, until one of them is destroyed.
void Simulation::Ignore(Collider& a, Collider& b, bool ignore) {
    if (&a == &b || IsIgnored(a, b) == ignore) return;
    for (auto [one, other] : {std::pair(&a, &b), {&b, &a}}) {
        if (ignore)
            one->_ignored.push_back(other);
        else
            std::erase(one->_ignored, other);
    }
    for (Collider* collider : {&a, &b})
        if (Rigidbody* body = collider->_body; body && !body->IsKinematic()) bodies.PutIntoWorld(*body);
}

bool Simulation::MayTouch(const btCollisionObject& a, const btCollisionObject& b) const {
    auto any = [](const btCollisionObject& object, auto&& test) {
        Rigidbody* body = BodyOf(object);
        if (!body) return bool(test(*static_cast<const Collider*>(object.getUserPointer())));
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
    collider._layer = collider.gameObject.Layer();
    if (collider._isTrigger) triggers.push_back(&collider);
    if (collider.Moves()) moving.push_back(&collider);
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
    int layer = int(1u << collider._layer), touched = int(_touched[size_t(collider._layer)]);
    if (mover) {
        world->addRigidBody(mover, layer, touched);
    } else {
        standing->forceActivationState(ISLAND_SLEEPING);
        world->addCollisionObject(standing, layer, touched);
    }
    collider._standing = standing;
    WakeAround(collider._shape.bounds);
}

void Simulation::Detach(Collider& collider) {
    TreeOf(collider).remove(collider._leaf);
    collider._leaf = nullptr;
    std::erase(triggers, &collider);
    if (collider.Moves()) std::erase(moving, &collider);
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

btDbvt& Simulation::TreeOf(const Collider& collider) {
    return collider.Moves() ? _movingTree : _standingTree;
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
        collider._leaf = TreeOf(collider).insert(volume, &collider);
        ++_newLeaves;
    } else {
        constexpr float margin = 0.05f, ahead = 0.1f; // metres and seconds; both avoid changes to the tree
        if (Rigidbody* body = collider._body)
            _movingTree.update(collider._leaf, volume, ToBullet(body->Velocity() * ahead), margin);
        else
            TreeOf(collider).update(collider._leaf, volume, 0);
    }
}

void Simulation::SyncCollider(Collider& collider) {
    if (!collider._leaf) return;
    if (collider._layer != collider.gameObject.Layer()) return Reshape(collider);
    const Transform& transform = collider.transform;
    Rigidbody* body = collider._character ? nullptr : FindBody(collider);
    // Only something beyond the rounding error counts as a change.
    bool resized = (transform.WorldScale() - collider._scale).SqrLength() > 1e-8f;
    if (body != collider._body || resized) return Reshape(collider);

    Vector3 position = transform.Position();
    Quaternion rotation = transform.Rotation();
    if (!body) {
        if (!collider._driven) MoveStanding(collider, position, rotation);
        return;
    }
    if (&body->transform == &transform) return; // on the body's own object

    float error = 1e-4f + 1e-6f * position.Length(); // large when far from the origin
    Quaternion toBody = body->transform.Rotation().Inverse();
    position = toBody * (position - body->transform.Position());
    Quaternion turn = toBody * rotation * collider._localRotation.Inverse();
    if ((position - collider._localPosition).SqrLength() > error * error ||
        Vector3(turn.x, turn.y, turn.z).SqrLength() > 2e-6f)
        Reshape(collider);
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

// Other players' capsules are moved once per frame. If a frame takes several steps, they get there step by step, and
// push what is in their way instead of hitting it. Those who are put elsewhere push nothing.
void Simulation::WalkCharacters() {
    double left = Clocks::Current().scaled - Time::Fixed(); // of the frame, after this step
    float share = Min(Time::FixedDelta / (Time::FixedDelta + float(left)), 1.0f);
    constexpr float LongestStep = 0.3f; // metres: nobody runs at 15 m/s
    for (Collider* capsule : moving) {
        if (!capsule->_character || capsule->_driven || !capsule->_standing) continue;
        const btTransform& from = capsule->_standing->getInterpolationWorldTransform();
        btTransform to = PoseOfBulletShape(capsule->_shape);
        btVector3 step = (to.getOrigin() - from.getOrigin()) * share;
        if (step.length() > LongestStep)
            capsule->_standing->setInterpolationWorldTransform(to);
        else
            to.setOrigin(from.getOrigin() + step);
        capsule->_standing->setWorldTransform(to);
    }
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

    // All meshes are cooked in parallel; installing them then finds the results.
    std::vector<std::shared_ptr<const MeshShape>> cooked(waiting.size());
    ParallelFor(int(waiting.size()), [&](int i) {
        const MeshCollider& collider = *waiting[size_t(i)];
        cooked[size_t(i)] = MeshShape::Cook(collider.GetMesh(), collider.IsConvex());
    });
    for (Ref<MeshCollider>& collider : waiting) collider->Install();
}

// Things that rest on whatever has changed here must check again.
void Simulation::WakeAround(const Bounds& bounds) {
    Bounds around = bounds;
    around.Expand(0.1f);
    InBox(around, [](Collider& collider) {
        if (!collider._body || collider._body->IsKinematic()) return;
        collider._body->WakeUp();
        collider._body->_groundChanged = true;
    });
}

void Simulation::ShowCarrier(Transform& transform, Vector3 position, Quaternion rotation) {
    Sync();
    transform.SetPose(position, rotation);
    bodies.PutBackNested();
}

// The frame

void Simulation::Sync() {
    Transform::TakeMoved(_moved);
    if (!_moved.empty()) {
        // Bodies first, since their colliders' poses are relative to them.
        _movedColliders.clear();
        for (Transform* transform : _moved)
            for (Component* component : transform->gameObject.Components()) {
                const Class& type = component->GetClass();
                if (type.Is(Rigidbody::StaticClass()))
                    bodies.Sync(static_cast<Rigidbody&>(*component));
                else if (type.Is(Collider::StaticClass()))
                    _movedColliders.push_back(static_cast<Collider*>(component));
            }
        for (Collider* collider : _movedColliders) SyncCollider(*collider);
    }
    // Colliders that were added in rows, as a scene's are, make a bad tree. A few at a time are no reason to
    // stop for it, and sorting them in one by one only makes it worse.
    if (_newLeaves > 64 && _newLeaves > (_standingTree.m_leaves + _movingTree.m_leaves) / 4) {
        _standingTree.optimizeTopDown();
        _movingTree.optimizeTopDown();
        world->Balance();
    }
    _newLeaves = 0;
}

void Simulation::Step() {
    Sync();
    WalkCharacters();
    bodies.PrepareStep();
    world->setGravity(ToBullet(gravity));
    world->stepSimulation(Time::FixedDelta, 0);
    bodies.TakePoses();
}
