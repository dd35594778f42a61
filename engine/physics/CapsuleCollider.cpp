/*
 * Builds a world-space capsule from the stored centre, radius, height and axis, widening the
 * radius by the larger of the two scales across the axis.
 */
#include "engine/physics/CapsuleCollider.h"

COMPONENT_CLASS(CapsuleCollider) { PRIVATE_FIELDS(center, radius, height, axis); }

void CapsuleCollider::SetCapsule(Vector3 center, float radius, float height) {
    _center = center;
    _radius = radius;
    _height = height;
    ShapeChanged();
}

Shape CapsuleCollider::ShapeAt(Vector3 position, Quaternion rotation, Vector3 scale) const {
    int axis = Clamp(_axis, 0, 2);
    float radius = Abs(_radius) * Max(Abs(scale[(axis + 1) % 3]), Abs(scale[(axis + 2) % 3]));
    Vector3 half;
    // With the defaults this is 2 * 0.5 - 0.5 = 1; a height below the diameter leaves 0, a sphere.
    half[axis] = Max(Abs(_height * scale[axis]) * 0.5f - radius, 0.0f);
    return Shape::Of(Convex::Capsule(position + rotation * (_center * scale), rotation * half, radius));
}
