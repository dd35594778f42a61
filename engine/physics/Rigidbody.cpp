/*
 * Puts a Bullet rigid body behind the component and keeps the two in agreement. While the
 * component is active, pose queries first call Simulation::Sync, so that poses set on transforms
 * are taken in before anything is read. Mass and inertia are brought up to date only when
 * something needs them, through CenterOfMass. Pushes and speed changes skip kinematic bodies and
 * values that aren't finite.
 */
#include "engine/physics/Rigidbody.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Simulation.h"
#include "engine/physics/bullet/BulletShapes.h"

#include <btBulletDynamicsCommon.h>

COMPONENT_CLASS(Rigidbody) {
    FIELDS(mass, drag, angularDrag, useGravity, detectCollisions, interpolate, continuous, freezePosition,
           freezeRotation, maxSpeed, maxAngularSpeed, maxDepenetrationSpeed);
    PRIVATE_FIELDS(isKinematic, massCenterSet, massCenter);
}

Rigidbody::~Rigidbody() {
    // Bullet bodies don't own their shapes, so this one is freed by hand, while _body frees
    // itself.
    if (_shape) FreeBulletShape(*_shape);
}

btRigidBody& Rigidbody::Bullet() const {
    // Made on first use, so velocities can be set and read before the body is active. The flag
    // keeps Bullet's world from giving the body its own gravity.
    if (!_body) {
        _body = std::make_unique<btRigidBody>(btRigidBody::btRigidBodyConstructionInfo(1, nullptr, nullptr));
        _body->setFlags(_body->getFlags() | BT_DISABLE_WORLD_GRAVITY);
        _body->setSleepingThresholds(0.1f, 0.2f);
    }
    return *_body;
}

void Rigidbody::OnEnable() { Simulation::Current().bodies.Add(*this); }

void Rigidbody::OnDisable() { Simulation::Current().bodies.Remove(*this); }

void Rigidbody::OnDestroying() { Simulation::Current().bodies.Remove(*this); }

void Rigidbody::SetKinematic(bool kinematic) {
    bool before = IsKinematic();
    _isKinematic = kinematic;
    // Compares the outcome, not the flag: a call that changes nothing must not wipe the body's
    // motion.
    if (IsKinematic() != before) KinematicChanged();
}

void Rigidbody::SetFollowing(bool following) {
    bool before = IsKinematic();
    _following = following;
    if (IsKinematic() != before) KinematicChanged();
}

void Rigidbody::KinematicChanged() {
    _hasGoal = false;
    if (!_active) return;
    btRigidBody& bullet = Bullet();
    bullet.clearForces();
    bullet.setLinearVelocity({0, 0, 0});
    bullet.setAngularVelocity({0, 0, 0});
    Simulation& simulation = Simulation::Current();
    // Must come before the next line, which copies the current pose. Bullet derives a kinematic
    // body's velocity from the difference between the two transforms, so they must be equal for it
    // to start at rest.
    simulation.Sync();
    bullet.setInterpolationWorldTransform(bullet.getWorldTransform());
    simulation.bodies.RefreshShape(*this);
    // Bodies asleep against this one wouldn't otherwise notice the change.
    for (const Collider* collider : _colliders) simulation.WakeAround(collider->_shape.bounds);
}

// Pose

Vector3 Rigidbody::Position() const {
    // The transform of an active body may hold an interpolated pose, so the simulated one is
    // returned instead.
    if (!_active) return transform.Position();
    Simulation::Current().Sync();
    return _position;
}

Quaternion Rigidbody::Rotation() const {
    if (!_active) return transform.Rotation();
    Simulation::Current().Sync();
    return _rotation;
}

void Rigidbody::Teleport(Vector3 position, Quaternion rotation) {
    // A goal left from MoveTo would pull the body away again.
    _hasGoal = false;
    transform.SetPose(position, rotation);
    if (!_active) return;
    Simulation& simulation = Simulation::Current();
    simulation.Sync();
    simulation.bodies.Place(*this, position, rotation.Normalized());
    Bullet().setInterpolationWorldTransform(Bullet().getWorldTransform());
    for (Collider* collider : _colliders) collider->_seen = false; // it passed nothing
}

void Rigidbody::MoveNow(Vector3 position, Quaternion rotation) {
    if (_active) Simulation::Current().bodies.MoveNow(*this, position, rotation.Normalized());
}

void Rigidbody::MoveTo(Vector3 position, Quaternion rotation) {
    // Only an active kinematic body gets a goal, and a later call replaces an earlier one. All
    // others jump at once.
    if (!_active || !IsKinematic()) return Teleport(position, rotation);
    _goalPosition = position;
    _goalRotation = rotation.Normalized();
    _hasGoal = true;
}

// Speed

Vector3 Rigidbody::Velocity() const { return FromBullet(Bullet().getLinearVelocity()); }

Vector3 Rigidbody::AngularVelocity() const { return FromBullet(Bullet().getAngularVelocity()); }

Vector3 Rigidbody::VelocityAt(Vector3 point) const {
    // Turning adds speed across the arm from the centre of mass: a spin of (0, 2, 0) adds (0, 0,
    // -6) at a point 3 to the right.
    return Velocity() + Cross(AngularVelocity(), point - CenterOfMass());
}

float Rigidbody::MassAt(Vector3 point, Vector3 direction) const {
    CenterOfMass(); // updates the inertia
    // The mass that a push at this point feels. Off the centre the body also turns, which makes it
    // lower than the real mass. The direction must have length 1.
    return 1 / Bullet().computeImpulseDenominator(ToBullet(point), ToBullet(direction));
}

void Rigidbody::SetVelocity(Vector3 velocity) {
    if (IsKinematic() || !IsFinite(velocity)) return;
    Bullet().setLinearVelocity(ToBullet(velocity));
    // Stopping a sleeping body doesn't wake it.
    if (velocity != Vector3()) WakeUp();
}

void Rigidbody::SetAngularVelocity(Vector3 velocity) {
    if (IsKinematic() || !IsFinite(velocity)) return;
    Bullet().setAngularVelocity(ToBullet(velocity));
    if (velocity != Vector3()) WakeUp();
}

// Mass

Vector3 Rigidbody::CenterOfMass() const {
    if (!_active) return transform.Position() + transform.Rotation() * _massCenter;
    Simulation& simulation = Simulation::Current();
    simulation.Sync();
    // `mass` is a plain field that can change without notice, so it is compared with the value
    // last simulated.
    if (_shapeStale || mass != _simulatedMass) simulation.bodies.RefreshShape(const_cast<Rigidbody&>(*this));
    return _position + _rotation * _simulatedCenter;
}

void Rigidbody::SetCenterOfMass(Vector3 local) {
    _massCenter = local;
    _massCenterSet = _shapeStale = true;
}

// Pushes. They all become forces, which the simulation adds up until its next step.

void Rigidbody::AddForce(Vector3 force, ForceMode mode) {
    if (IsKinematic() || !IsFinite(force) || force == Vector3()) return;
    // With mass 2 and a step of 0.02, a velocity change of 3 becomes 3 * 2 / 0.02 = 300, which
    // gives exactly 3 after one step.
    if (mode == ForceMode::Acceleration || mode == ForceMode::VelocityChange) force *= mass;
    if (mode == ForceMode::Impulse || mode == ForceMode::VelocityChange) force /= Time::FixedDelta;
    Bullet().applyCentralForce(ToBullet(force));
    WakeUp();
}

void Rigidbody::AddTorque(Vector3 torque, ForceMode mode) {
    if (IsKinematic() || !IsFinite(torque) || torque == Vector3()) return;
    CenterOfMass(); // updates the inertia
    btVector3 push = ToBullet(torque);
    // Inertia differs by axis, so the full tensor turns the acceleration into a torque, where
    // AddForce needs only the mass.
    if (mode == ForceMode::Acceleration || mode == ForceMode::VelocityChange)
        push = Bullet().getInvInertiaTensorWorld().inverse() * push;
    if (mode == ForceMode::Impulse || mode == ForceMode::VelocityChange) push /= Time::FixedDelta;
    Bullet().applyTorque(push);
    WakeUp();
}

void Rigidbody::AddForceAt(Vector3 force, Vector3 point, ForceMode mode) {
    AddForce(force, mode);
    // The turning part of an acceleration is that of the force that causes it.
    if (mode == ForceMode::Acceleration || mode == ForceMode::VelocityChange) force *= mass;
    bool atOnce = mode == ForceMode::Impulse || mode == ForceMode::VelocityChange;
    // The force includes the mass by now, so the mode must be a plain one, or AddTorque would
    // multiply by the inertia as well.
    AddTorque(Cross(point - CenterOfMass(), force), atOnce ? ForceMode::Impulse : ForceMode::Force);
}

void Rigidbody::AddExplosion(float force, Vector3 center, float radius, float upward, ForceMode mode) {
    if (IsKinematic()) return;
    // It acts on the nearest point of the surface; `upward` only changes the push's direction.
    Vector3 nearest = CenterOfMass();
    float distance = Distance(nearest, center);
    for (Collider* collider : _colliders) {
        if (collider->IsTrigger()) continue;
        Vector3 point = collider->ClosestPoint(center);
        if (Distance(point, center) < distance) nearest = point, distance = Distance(point, center);
    }
    // Falls off evenly: 2 away with a radius of 5 leaves 0.6. A radius of 0 or less means full
    // strength at any distance.
    float strength = radius <= 0 ? 1 : 1 - distance / radius;
    if (strength <= 0) return;
    Vector3 source = center - Vector3::Up() * upward;
    Vector3 direction = (nearest - source).Normalized();
    // If the centre lies inside a collider, the nearest point is the centre itself and gives no
    // direction without `upward`. Then the push goes towards the centre of mass, or up if that
    // coincides too.
    if (direction == Vector3()) direction = (CenterOfMass() - source).Normalized();
    if (direction == Vector3()) direction = Vector3::Up();
    AddForceAt(direction * (force * strength), nearest, mode);
}

// Sleep

bool Rigidbody::IsSleeping() const { return _active && !IsKinematic() && !Bullet().isActive(); }

void Rigidbody::Sleep() {
    if (!_active || IsKinematic()) return;
    // Cleared so that the body doesn't resume its old motion when something wakes it.
    Bullet().setLinearVelocity({0, 0, 0});
    Bullet().setAngularVelocity({0, 0, 0});
    Bullet().clearForces();
    Bullet().forceActivationState(ISLAND_SLEEPING);
}

void Rigidbody::WakeUp() {
    // Uses _body directly, as a body not yet made needs no waking.
    if (_body) _body->activate(true);
}
