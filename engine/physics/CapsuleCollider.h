/*
 * A capsule-shaped collider with its sizes in local units; SetCapsule replaces centre, radius and
 * height together, so the shape is renewed only once.
 */
#pragma once

#include "engine/physics/Collider.h"

class CapsuleCollider : public Collider {
    COMPONENT(CapsuleCollider, Collider);

public:
    Vector3 Center() const { return _center; }
    float Radius() const { return _radius; }
    float Height() const { return _height; } // including both round ends
    int Axis() const { return _axis; }       // 0, 1 or 2: along x, y or z
    void SetCapsule(Vector3 center, float radius, float height);

protected:
    Shape ShapeAt(Vector3 position, Quaternion rotation, Vector3 scale) const override;

private:
    Vector3 _center;
    float _radius = 0.5f, _height = 2;
    // ShapeAt clamps this to 0 to 2 before it indexes with it.
    int _axis = 1;
};
