// A joint that is configurable in every way: for chains, ropes, the bones of a powered body.
#pragma once

#include "engine/physics/joints/Joint.h"

class ConfigurableJoint : public Joint {
    COMPONENT(ConfigurableJoint, Joint);

public:
    JointMotion xMotion = JointMotion::Locked, yMotion = JointMotion::Locked, zMotion = JointMotion::Locked;
    float linearLimit = 0; // maximum distance between the anchors, along all limited directions together
    JointMotion xAngle = JointMotion::Free, yAngle = JointMotion::Free, zAngle = JointMotion::Free;
    float minTwist = 0, maxTwist = 0; // degrees around x
    float ySwing = 0, zSwing = 0;     // degrees, either way
    JointDrive drive;
    Quaternion targetRotation; // relative to the rest, seen from the connected body

protected:
    JointRules Rules() const override;
};
