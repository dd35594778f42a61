// A body that the simulation moves. All colliders on its object and the object's children form its shape.
//
// Its pose is that of the last physics step. During physics steps the transform shows that pose; between
// them, an interpolated body's transform is on its way there. Setting the transform's pose puts the body
// there.
//
// A kinematic body is only moved by code: through its transform, or with MoveTo, which pushes whatever is in
// the way.
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/objects/Component.h"

#include <memory>
#include <vector>

class Collider;
class btCompoundShape;
class btRigidBody;

enum class ForceMode { Force, Impulse, Acceleration, VelocityChange }; // the last two regardless of mass

class Rigidbody : public Component {
    COMPONENT(Rigidbody, Component);

public:
    ~Rigidbody() override;

    // The next physics step uses these as they are by then.
    float mass = 1;
    float drag = 0, angularDrag = 0.05f; // the share of its speed lost per second
    bool useGravity = true;
    bool detectCollisions = true; // off: it passes through everything, and no trigger notices it
    bool interpolate = false;
    bool continuous = false;                    // even when fast, it stops at thin things
    Vector3Int freezePosition, freezeRotation;  // 1 stops movement along or around that axis of the world
    float maxSpeed = 500, maxAngularSpeed = 50; // radians a second
    float maxDepenetrationSpeed = 10;           // at which overlapping bodies are pushed apart

    bool IsKinematic() const { return _isKinematic || _following; }
    void SetKinematic(bool kinematic);
    // For the network: another peer moves the body, so it acts as kinematic, whatever is set.
    void SetFollowing(bool following);

    Vector3 Position() const;
    Quaternion Rotation() const;
    // Moves it there at once; it touches nothing on the way.
    void Teleport(Vector3 position, Quaternion rotation);
    // Moves a kinematic body there during the next physics step.
    void MoveTo(Vector3 position, Quaternion rotation);

    // For movers: moves it there within the current step. A driven body no longer follows its transform.
    void MoveNow(Vector3 position, Quaternion rotation);
    void SetDriven(bool driven) { _driven = driven; }

    Vector3 Velocity() const;        // of the centre of mass
    Vector3 AngularVelocity() const; // radians a second
    Vector3 VelocityAt(Vector3 point) const;
    float MassAt(Vector3 point, Vector3 direction) const; // less off the centre, where a push turns it
    void SetVelocity(Vector3 velocity);
    void SetAngularVelocity(Vector3 velocity);

    Vector3 CenterOfMass() const;        // in the world
    void SetCenterOfMass(Vector3 local); // otherwise it is derived from the colliders

    // These all act in the next physics step, even if a velocity is set before then.
    void AddForce(Vector3 force, ForceMode mode = ForceMode::Force);
    void AddTorque(Vector3 torque, ForceMode mode = ForceMode::Force);
    void AddForceAt(Vector3 force, Vector3 point, ForceMode mode = ForceMode::Force);
    // Weaker with distance, and without effect beyond the radius. `upward` moves the source down by that
    // much.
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

    // The simulation's own data.
    mutable std::unique_ptr<btRigidBody> _body;
    std::unique_ptr<btCompoundShape> _shape;
    std::vector<Collider*> _colliders;
    Vector3 _position, _lastPosition; // after the last step and the one before
    Quaternion _rotation, _lastRotation;
    int _depth = -1;                       // of the object in the tree
    Vector3 _toldPosition, _shownPosition; // what the transform was last set to, and what it then read
    Quaternion _toldRotation, _shownRotation;
    Vector3 _goalPosition;
    Quaternion _goalRotation;
    bool _hasGoal = false;
    Vector3 _velocityBefore; // in the step before
    Vector3 _lookPosition;   // a moment ago
    Quaternion _lookRotation;
    int _stepsSinceLook = 0;
    bool _trembles = false; // it hasn't got away since
    Vector3 _heldPosition;  // which it hasn't left
    int _looksHeld = 0;     // for this many looks
    bool _active = false;
    bool _shapeStale = true;     // the colliders changed
    bool _groundChanged = false; // near it, since the last step
    bool _buried = false;        // deep in the ground, which holds it
    float _simulatedMass = 0;
    Vector3 _simulatedCenter; // of mass, relative to the object
};
