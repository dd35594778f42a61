// The base of all joints: attaches its object's body to another one, or to a place in the world. A joint's
// settings can change at any time, with effect from the next physics step.
//
// When the connected body is destroyed, the joint lets go for good.
//
// The pose of the two bodies in their first physics step is the joint's rest; angles are relative to it.
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/objects/Component.h"
#include "engine/physics/Rigidbody.h"

#include <memory>

class JointConstraint;

enum class JointMotion : int32_t { Locked, Limited, Free };
ENUM(JointMotion);

// Turns the body towards the joint's target like a spring: torque = spring x radians - damper x speed.
struct JointDrive {
    float spring = 0, damper = 0;
    float maxForce = 1e30f;
    bool operator==(const JointDrive&) const = default;
    RECORD(JointDrive);
};

// What the solver needs to know. x is the joint's main axis.
struct JointRules {
    JointMotion linear[3] = {};
    float distance = 0; // how far apart limited directions let the anchors get
    JointMotion angular[3] = {};
    float minTwist = 0, maxTwist = 0; // degrees around x
    float swing[2] = {0, 0};          // degrees around y and z, in either direction
    JointDrive drive;
    Quaternion target;      // relative to the rest, seen from the other body
    Vector3 targetVelocity; // radians a second around the joint's axes; the damper aims for it
    bool operator==(const JointRules&) const = default;
};

class Joint : public Component {
    COMPONENT(Joint, Component);

public:
    Joint();
    ~Joint() override;

    Ref<Rigidbody> connected; // null: the world
    Vector3 anchor;           // relative to this object
    Vector3 axis{1, 0, 0}, secondaryAxis{0, 1, 0};
    bool collide = false;             // whether the two bodies collide
    bool findsConnectedAnchor = true; // it is where this anchor is at rest; otherwise the next field says
    Vector3 connectedAnchor;          // relative to the other object, or in the world

    // How the body is turned from its rest, seen from the other one; and how it would be with these
    // rotations.
    Quaternion Turn() const;
    Quaternion Turn(Quaternion own, Quaternion other) const {
        return _rest.Inverse() * other.Inverse() * own;
    }

    // Makes the current pose the rest, if there is none yet.
    void TakeRest();

protected:
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroying() override;

    virtual JointRules Rules() const = 0;

private:
    friend class Bodies;
    friend class JointConstraint;

    void BeforeStep();
    void Unlink();

    bool _atRest = false;        // the rest is known
    Quaternion _rest;            // of this body, seen from the other one
    Rigidbody* _other = nullptr; // the one it was last joined to; null for the world
    std::unique_ptr<JointConstraint> _constraint;
};
