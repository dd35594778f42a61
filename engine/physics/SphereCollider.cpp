/*
 * Places a sphere in the world from its local centre and radius, and passes changes to them on
 * through ShapeChanged.
 */
#include "engine/physics/SphereCollider.h"

COMPONENT_CLASS(SphereCollider) { PRIVATE_FIELDS(center, radius); }

void SphereCollider::SetSphere(Vector3 center, float radius) {
    _center = center;
    _radius = radius;
    ShapeChanged();
}

Shape SphereCollider::ShapeAt(Vector3 position, Quaternion rotation, Vector3 scale) const {
    // Scale (1, -3, 2) triples the radius.
    float largest = Max(Abs(scale.x), Max(Abs(scale.y), Abs(scale.z)));
    return Shape::Of(Convex::Sphere(position + rotation * (_center * scale), Abs(_radius) * largest));
}
