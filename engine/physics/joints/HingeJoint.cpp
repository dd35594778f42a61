#include "engine/physics/joints/HingeJoint.h"

#include "engine/objects/References.h"

COMPONENT_CLASS(HingeJoint) {
    FIELDS(useLimits, minAngle, maxAngle, motorSpeed, motorForce, spring, damper, targetAngle);
}

float HingeJoint::Angle() const {
    Quaternion turn = Turn();
    return DeltaAngle(0,
                      2 * Atan2(Dot(Vector3(turn.x, turn.y, turn.z), axis.Normalized()), turn.w) * RadToDeg);
}

JointRules HingeJoint::Rules() const {
    JointRules rules;
    rules.angular[0] = useLimits ? JointMotion::Limited : JointMotion::Free;
    rules.minTwist = minAngle;
    rules.maxTwist = maxAngle;
    if (motorForce > 0) {
        rules.drive = {0, 1e6f, motorForce}; // a damper this stiff reaches its speed at once
        rules.targetVelocity.x = motorSpeed * DegToRad;
    } else {
        rules.drive = {spring, damper};
        rules.target = Quaternion::AngleAxis(targetAngle, axis);
    }
    return rules;
}
