#include "engine/physics/Bodies.h"

#include "engine/objects/Clocks.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/Simulation.h"
#include "engine/physics/bullet/BulletShapes.h"
#include "engine/physics/bullet/BulletWorld.h"

#include <algorithm>

static btTransform ToBullet(Vector3 position, Quaternion rotation) {
    return btTransform(btQuaternion(rotation.x, rotation.y, rotation.z, rotation.w), ToBullet(position));
}

void Bodies::Add(Rigidbody& body) {
    if (body._active) return;
    body._active = true;
    body.transform.Watch(true);
    PlaceInList(body);
    body._position = body._lastPosition = body._toldPosition = body._shownPosition =
        body.transform.Position();
    body._rotation = body._lastRotation = body._toldRotation = body._shownRotation =
        body.transform.Rotation();
    body._hasGoal = false;
    for (Collider* collider : body.gameObject.GetAllInChildren<Collider>())
        if (collider->_leaf) _simulation.SyncCollider(*collider);
    btRigidBody& bullet = body.Bullet();
    Mark(bullet, body);
    RefreshShape(body);
    Place(body, body._position, body._rotation);
}

void Bodies::Remove(Rigidbody& body) {
    if (!body._active) return;
    body._active = false;
    std::erase(_all, &body);
    body._depth = -1;
    for (Joint* joint : joints)
        if (joint->_other == &body || &joint->gameObject == &body.gameObject) joint->Unlink();
    _simulation.world->removeRigidBody(body._body.get());
    body._body->clearForces();
    body._body->setLinearVelocity({0, 0, 0});
    body._body->setAngularVelocity({0, 0, 0});
    std::vector<Collider*> colliders = body._colliders;
    for (Collider* collider : colliders) _simulation.Reshape(*collider); // now a parent's, or unmoving
}

// Makes Bullet forget what overlaps the body, and check again.
void Bodies::PutIntoWorld(Rigidbody& body) {
    btRigidBody& bullet = *body._body;
    if (bullet.isInWorld()) _simulation.world->removeRigidBody(&bullet);
    bullet.setCollisionFlags(btCollisionObject::CF_CUSTOM_MATERIAL_CALLBACK |
                             (body.IsKinematic() ? btCollisionObject::CF_KINEMATIC_OBJECT : 0));
    uint32_t layers = 0, touched = 0;
    for (const Collider* collider : body._colliders) {
        if (collider->_isTrigger) continue;
        layers |= 1u << collider->_layer;
        touched |= _simulation._touched[size_t(collider->_layer)];
    }
    _simulation.world->addRigidBody(&bullet, int(layers), int(touched));
    bullet.forceActivationState(ACTIVE_TAG);
    bullet.setDeactivationTime(0);
}

// A thing's size may come from a lying host. A moving giant would touch every triangle in the world in every
// step, which would take minutes, so it touches nothing.
static constexpr float LargestMoving = 20; // metres across

void Bodies::RefreshShape(Rigidbody& body) {
    body._shapeStale = false;
    body._simulatedMass = body.mass;
    btRigidBody& bullet = body.Bullet();
    bool kinematic = body.IsKinematic();

    // The parts, relative to the body's object, with their weights.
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
        if (!kinematic && (!local.IsSolid() || local.bounds.Size().Length() > LargestMoving)) continue;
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

    // Setting a mass of 0 marks a body as static, so the flags are restored afterwards.
    int flags = bullet.getCollisionFlags();
    bullet.setMassProps(kinematic ? 0 : Max(body.mass, 1e-4f), kinematic ? btVector3(0, 0, 0) : inertia);
    bullet.setCollisionFlags(flags);
    bullet.updateInertiaTensor();
    bullet.setWorldTransform(ToBullet(body._position + body._rotation * whole.center, body._rotation));
    if (!sameCenter) bullet.setInterpolationWorldTransform(bullet.getWorldTransform());
    if (body._active) PutIntoWorld(body);
}

// Places the body there. If it is kinematic and was moved, it gets its speed from the distance.
void Bodies::Place(Rigidbody& body, Vector3 position, Quaternion rotation) {
    body._position = body._lastPosition = position;
    body._rotation = body._lastRotation = rotation;
    body._groundChanged |= body._buried;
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

void Bodies::FollowBody(Rigidbody& body) {
    for (Collider* collider : body._colliders) _simulation.PutInTree(*collider);
}

void Bodies::MoveNow(Rigidbody& body, Vector3 position, Quaternion rotation) {
    Vector3 from = body._position;
    Quaternion fromRotation = body._rotation;
    Place(body, position, rotation);
    body._lastPosition = from;
    body._lastRotation = fromRotation;
    Show(body, position, rotation);
}

// Gives the body its place in the list, so that transforms are written in an order that suits the tree.
void Bodies::PlaceInList(Rigidbody& body) {
    int depth = 0;
    for (Transform* parent = body.transform.Parent(); parent; parent = parent->Parent()) ++depth;
    if (depth == body._depth) return;
    std::erase(_all, &body);
    body._depth = depth;
    auto place = std::upper_bound(_all.begin(), _all.end(), depth,
                                  [](int depth, Rigidbody* other) { return depth < other->_depth; });
    _all.insert(place, &body);
}

void Bodies::Sync(Rigidbody& body) {
    if (!body._active) return;
    PlaceInList(body);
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

// Writes the transform and remembers what it then reads, to tell it apart from poses that code sets.
void Bodies::Show(Rigidbody& body, Vector3 position, Quaternion rotation) {
    body._toldPosition = position;
    body._toldRotation = rotation;
    body.transform.SetPose(position, rotation);
    body._shownPosition = body.transform.Position();
    body._shownRotation = body.transform.Rotation();
}

// A body that moves on its own isn't taken along when the engine moves one of its parents.
void Bodies::PutBackNested() {
    for (Rigidbody* body : _all) {
        if (body->_depth == 0 || (body->IsKinematic() && !body->_driven)) continue;
        const Transform& transform = body->transform;
        if (transform.Position() != body->_shownPosition || transform.Rotation() != body->_shownRotation)
            Show(*body, body->_toldPosition, body->_toldRotation);
    }
}

// Kinematic bodies that follow their transform needn't be shown.
bool Bodies::MovesItself(const Rigidbody& body) {
    return !body.IsKinematic() || body._driven || body._position != body.transform.Position();
}

void Bodies::ShowAll() {
    for (Rigidbody* body : _all) {
        body->_lastPosition = body->_position;
        body->_lastRotation = body->_rotation;
        if (body->interpolate && MovesItself(*body)) Show(*body, body->_position, body->_rotation);
    }
    PutBackNested();
}

// Code moves a body once per frame. If a frame takes longer than a step, the body must not seem to be that
// much faster.
static void SpreadWay(btRigidBody& bullet) {
    float frame = Clocks::Current().delta;
    const btTransform &from = bullet.getInterpolationWorldTransform(), &to = bullet.getWorldTransform();
    if (frame <= Time::FixedDelta || from == to) return;
    float share = Time::FixedDelta / frame;
    bullet.setInterpolationWorldTransform(btTransform(to.getRotation().slerp(from.getRotation(), share),
                                                      to.getOrigin().lerp(from.getOrigin(), share)));
}

void Bodies::PrepareStep() {
    for (Rigidbody* body : _all) Prepare(*body);
    for (Joint* joint : joints) joint->BeforeStep();
}

void Bodies::Prepare(Rigidbody& body) {
    body._velocityBefore = body.Velocity();
    if (body._shapeStale || body.mass != body._simulatedMass) RefreshShape(body);
    btRigidBody& bullet = *body._body;
    if (body.IsKinematic()) {
        if (!body._driven) SpreadWay(bullet);
        if (std::exchange(body._hasGoal, false)) MoveNow(body, body._goalPosition, body._goalRotation);
        return;
    }

    if (std::exchange(body._groundChanged, false)) FreeFromGround(body);
    if (body._buried) return body.Sleep();

    bullet.setGravity(body.useGravity ? ToBullet(_simulation.gravity) : btVector3(0, 0, 0));
    if (!bullet.isActive()) return;

    // Forces were added up with the axes that were free at the time.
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

void Bodies::TakePoses() {
    for (Rigidbody* body : _all) {
        if (body->IsKinematic() || !body->_body->isActive()) continue;
        TakePose(*body);
        Show(*body, body->_position, body->_rotation);
    }
    PutBackNested();
}

void Bodies::TakePose(Rigidbody& body) {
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
    if (KeepOutside(body, from)) take();
    CalmDown(body);
    FollowBody(body);
}

// Bodies that tremble on the spot, as in heaps and on edges, count as slow enough to fall asleep. So do
// bodies that haven't got away from somewhere for several seconds, however wildly they move: growing ground
// is squeezing them.
void Bodies::CalmDown(Rigidbody& body) {
    constexpr int steps = 25, looksToHold = 8;                   // two looks a second
    constexpr float near = 0.05f, turned = 5e-3f, loose = 0.15f; // metres; about 11 degrees
    if (++body._stepsSinceLook >= steps) {
        body._trembles = Distance(body._position, body._lookPosition) < near &&
                         1 - Abs(Dot(body._rotation, body._lookRotation)) < turned;
        body._lookPosition = body._position;
        body._lookRotation = body._rotation;
        body._stepsSinceLook = 0;
        if (Distance(body._position, body._heldPosition) > loose) {
            body._heldPosition = body._position;
            body._looksHeld = 0;
        }
        ++body._looksHeld;
    }
    bool hangs = !body.useGravity || body._body->getNumConstraintRefs() > 0;
    if (body._looksHeld > looksToHold && !hangs)
        body._body->setSleepingThresholds(1e6f, 1e6f);
    else
        body._body->setSleepingThresholds(body._trembles ? 1 : 0.1f, body._trembles ? 10 : 0.2f);
}

void Bodies::DrawAll() {
    float way = Clamp01(float((Time::Now() - Time::Fixed()) / double(Time::FixedDelta)));
    for (Rigidbody* body : _all) {
        if (!body->interpolate || !MovesItself(*body)) continue;
        Show(*body, Lerp(body->_lastPosition, body->_position, way),
             Slerp(body->_lastRotation, body->_rotation, way));
    }
    PutBackNested();
}
