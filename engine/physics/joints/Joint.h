// The base of all joints: holds its object's body to another one, or to a place in the world. What a joint
// allows can change at any time; the next physics step takes it.
//
// A joint lets go for good when the body that it was connected to is destroyed.
//
// The pose in which the two bodies first meet a physics step is the joint's rest, from which angles count.
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/objects/Component.h"
#include "engine/physics/Rigidbody.h"

#include <memory>

class JointConstraint;

enum class JointMotion : int32_t { Locked, Limited, Free };
ENUM(JointMotion);

// Turns the body toward the joint's target like a spring: torque = spring x radians - damper x speed.
struct JointDrive {
    float spring = 0, damper = 0;
    float maxForce = 1e30f;
    bool operator==(const JointDrive&) const = default;
    RECORD(JointDrive);
};

// What the solver needs to know. x is the joint's own axis.
struct JointRules {
    JointMotion linear[3] = {};
    float distance = 0; // how far limited directions let the anchors part
    JointMotion angular[3] = {};
    float minTwist = 0, maxTwist = 0; // degrees around x
    float swing[2] = {0, 0};          // degrees around y and z, either way
    JointDrive drive;
    Quaternion target;      // from the rest, seen from the other body
    Vector3 targetVelocity; // radians a second along the joint's axes, which the damper aims for
    bool operator==(const JointRules&) const = default;
};

class Joint : public Component {
    COMPONENT(Joint, Component);

public:
    Joint();
    ~Joint() override;

    Ref<Rigidbody> connected; // none: the world
    Vector3 anchor;           // on this object
    Vector3 axis{1, 0, 0}, secondaryAxis{0, 1, 0};
    bool collide = false;             // whether the two bodies touch each other
    bool findsConnectedAnchor = true; // where this anchor is at rest; else it is the next field
    Vector3 connectedAnchor;          // on the other object, or in the world

    // How the body is turned from its rest, seen from the other one; and how it would be with these
    // rotations.
    Quaternion Turn() const;
    Quaternion Turn(Quaternion own, Quaternion other) const {
        return _rest.Inverse() * other.Inverse() * own;
    }

    // Makes the present pose the rest, if there is none yet.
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
    Rigidbody* _other = nullptr; // the one it was last joined to; not the world
    std::unique_ptr<JointConstraint> _constraint;
};
