// Turns only around the joint's axis, within limits if it has any, and on its own if it has a motor.
#pragma once

#include "engine/physics/joints/Joint.h"

class HingeJoint : public Joint {
    COMPONENT(HingeJoint, Joint);

public:
    bool useLimits = false;
    float minAngle = 0, maxAngle = 0; // degrees from the rest
    float motorSpeed = 0;             // degrees a second
    float motorForce = 0;             // maximum torque; 0: no motor
    float spring = 0, damper = 0;     // towards the target, without a motor
    float targetAngle = 0;

    float Angle() const;

protected:
    JointRules Rules() const override;
};
