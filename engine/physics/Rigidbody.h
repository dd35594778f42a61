// A body that the simulation moves, with all colliders on and below its object as its shape.
//
// Its pose is that of the last physics step. During physics steps the transform shows it; between them, an
// interpolated body's transform shows it on the way there. Setting the transform's pose puts the body there.
//
// A kinematic body is moved by code alone: through its transform, or with MoveTo, which pushes what is in the
// way.
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/objects/Component.h"

#include <memory>
#include <vector>

class Collider;
class btCompoundShape;
class btRigidBody;

enum class ForceMode { Force, Impulse, Acceleration, VelocityChange }; // the last two whatever the mass

class Rigidbody : public Component {
    COMPONENT(Rigidbody, Component);

public:
    ~Rigidbody() override;

    // The next physics step takes these as they are then.
    float mass = 1;
    float drag = 0, angularDrag = 0.05f; // what a second takes of the speed
    bool useGravity = true;
    bool detectCollisions = true; // off: passes through everything, and no trigger notices it
    bool interpolate = false;
    bool continuous = false;                    // a fast one stops at thin things too
    Vector3Int freezePosition, freezeRotation;  // 1 holds the body along or around that axis of the world
    float maxSpeed = 500, maxAngularSpeed = 50; // radians a second
    float maxDepenetrationSpeed = 10;           // at which overlapping bodies are pushed apart

    bool IsKinematic() const { return _isKinematic || _following; }
    void SetKinematic(bool kinematic);
    // For the network: another peer moves the body, so that it acts as kinematic whatever is set.
    void SetFollowing(bool following);

    Vector3 Position() const;
    Quaternion Rotation() const;
    // Puts it there at once; it touches nothing on the way.
    void Teleport(Vector3 position, Quaternion rotation);
    // Takes a kinematic body there during the next physics step.
    void MoveTo(Vector3 position, Quaternion rotation);

    // For movers: goes there within the present step. A driven body no longer follows its transform.
    void MoveNow(Vector3 position, Quaternion rotation);
    void SetDriven(bool driven) { _driven = driven; }

    Vector3 Velocity() const;        // of the centre of mass
    Vector3 AngularVelocity() const; // radians a second
    Vector3 VelocityAt(Vector3 point) const;
    float MassAt(Vector3 point, Vector3 direction) const; // less off the centre, where a push turns it
    void SetVelocity(Vector3 velocity);
    void SetAngularVelocity(Vector3 velocity);

    Vector3 CenterOfMass() const;        // in the world
    void SetCenterOfMass(Vector3 local); // else it follows from the colliders

    // All act in the next physics step, also when a velocity is set before it.
    void AddForce(Vector3 force, ForceMode mode = ForceMode::Force);
    void AddTorque(Vector3 torque, ForceMode mode = ForceMode::Force);
    void AddForceAt(Vector3 force, Vector3 point, ForceMode mode = ForceMode::Force);
    // Weaker with the distance and nothing beyond the radius. `upward` moves the source down by that much.
    void AddExplosion(float force, Vector3 center, float radius, float upward = 0,
                      ForceMode mode = ForceMode::Force);

    bool IsSleeping() const;
    void Sleep();
    void WakeUp();

protected:
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroying() override;

private:
    friend class Bodies;
    friend class Simulation;
    friend class Joint;
    friend class JointConstraint;
    friend class Notices;

    btRigidBody& Bullet() const;
    void KinematicChanged();

    bool _isKinematic = false, _following = false, _driven = false;
    bool _massCenterSet = false;
    Vector3 _massCenter;

    // What the simulation keeps here.
    mutable std::unique_ptr<btRigidBody> _body;
    std::unique_ptr<btCompoundShape> _shape;
    std::vector<Collider*> _colliders;
    Vector3 _position, _lastPosition; // after the last step and the one before
    Quaternion _rotation, _lastRotation;
    int _depth = -1;                       // of the object in the tree
    Vector3 _toldPosition, _shownPosition; // what the transform was last told, and what it then read
    Quaternion _toldRotation, _shownRotation;
    Vector3 _goalPosition;
    Quaternion _goalRotation;
    bool _hasGoal = false;
    Vector3 _velocityBefore; // the last step
    Vector3 _lookPosition;   // a moment ago
    Quaternion _lookRotation;
    int _stepsSinceLook = 0;
    bool _trembles = false; // it has not got away since
    Vector3 _heldPosition;  // which it has not left
    int _looksHeld = 0;     // for so many looks
    bool _active = false;
    bool _shapeStale = true;     // the colliders changed
    bool _groundChanged = false; // near it, since the last step
    bool _buried = false;        // deep in the ground, which holds it
    float _simulatedMass = 0;
    Vector3 _simulatedCenter; // of mass, seen from the object
};
