#include "engine/physics/joints/ConfigurableJoint.h"

#include "engine/objects/References.h"

COMPONENT_CLASS(ConfigurableJoint) {
    FIELDS(xMotion, yMotion, zMotion, linearLimit, xAngle, yAngle, zAngle, minTwist, maxTwist, ySwing, zSwing,
           drive, targetRotation);
}

JointRules ConfigurableJoint::Rules() const {
    return {{xMotion, yMotion, zMotion},
            linearLimit,
            {xAngle, yAngle, zAngle},
            minTwist,
            maxTwist,
            {ySwing, zSwing},
            drive,
            targetRotation,
            {}};
}
