/*
 * A collider made of one sphere, given in its object's local space.
 */
#pragma once

#include "engine/physics/Collider.h"

class SphereCollider : public Collider {
    COMPONENT(SphereCollider, Collider);

public:
    Vector3 Center() const { return _center; }
    float Radius() const { return _radius; } // grows with the largest scale
    // Sets both values together, so that the shape changes once, not twice.
    void SetSphere(Vector3 center, float radius);

protected:
    Shape ShapeAt(Vector3 position, Quaternion rotation, Vector3 scale) const override;

private:
    Vector3 _center;
    float _radius = 0.5f;
};
