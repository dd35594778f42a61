#include "engine/physics/BoxCollider.h"

COMPONENT_CLASS(BoxCollider) { PRIVATE_FIELDS(center, size); }

void BoxCollider::SetBox(Vector3 center, Vector3 size) {
    _center = center;
    _size = size;
    ShapeChanged();
}

Shape BoxCollider::ShapeAt(Vector3 position, Quaternion rotation, Vector3 scale) const {
    Vector3 half = _size * scale * 0.5f;
    return Shape::Of(Convex::Box(position + rotation * (_center * scale), rotation, Max(half, -half)));
}
