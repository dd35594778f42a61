#pragma once

#include "engine/physics/Collider.h"

class BoxCollider : public Collider {
    COMPONENT(BoxCollider, Collider);

public:
    Vector3 Center() const { return _center; }
    Vector3 Size() const { return _size; }
    void SetBox(Vector3 center, Vector3 size);

protected:
    Shape ShapeAt(Vector3 position, Quaternion rotation, Vector3 scale) const override;

private:
    Vector3 _center, _size{1, 1, 1};
};
