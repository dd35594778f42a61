#include "engine/animation/Limb.h"

namespace {
// The rotation from one pair of directions to another. The second ones need not be perpendicular to the
// first.
Quaternion Between(Vector3 fromLine, Vector3 fromHinge, Vector3 toLine, Vector3 toHinge) {
    return Quaternion::LookRotation(toLine, toHinge) *
           Quaternion::LookRotation(fromLine, fromHinge).Inverse();
}
}

LimbBend BendLimb(Vector3 root, Vector3 joint, Vector3 end, Vector3 hinge, Vector3 goal) {
    Vector3 upper = joint - root, lower = end - joint, way = goal - root;
    float upperLength = upper.Length(), lowerLength = lower.Length(), distance = way.Length();
    if (upperLength < 1e-4f || lowerLength < 1e-4f || distance < 1e-4f) return {};
    Vector3 direction = way / distance;

    // The plane in which it bends turns with the limb, the short way round. Its normal stays the hinge.
    Vector3 normal = Quaternion::FromToRotation(end - root, way) * hinge;
    normal = ProjectOnPlane(normal, direction).Normalized();
    if (normal == Vector3()) return {};

    // The triangle of both bones and the line to the goal. A limb is never quite straight, or its joint would
    // jump back and forth.
    float longest = (upperLength + lowerLength) * 0.9995f;
    distance = Clamp(distance, Abs(upperLength - lowerLength) * 1.001f + 1e-4f, longest);
    float cosine = (upperLength * upperLength + distance * distance - lowerLength * lowerLength) /
                   (2 * upperLength * distance);
    Vector3 newUpper = Quaternion::AngleAxis(-Acos(cosine) * RadToDeg, normal) * direction;
    Vector3 newLower = direction * distance - newUpper * upperLength;
    return {Between(upper, hinge, newUpper, normal), Between(lower, hinge, newLower, normal)};
}
