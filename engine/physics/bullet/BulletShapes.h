// Converts our shapes to Bullet's, and weighs them.
#pragma once

#include "engine/physics/shapes/Shape.h"

#include <LinearMath/btTransform.h>

class btCollisionShape;
class btCompoundShape;

inline btVector3 ToBullet(Vector3 v) { return {v.x, v.y, v.z}; }
inline Vector3 FromBullet(const btVector3& v) { return {v.x(), v.y(), v.z()}; }

btCollisionShape* MakeBulletShape(const Shape& shape); // null for a shape without extent
btTransform PoseOfBulletShape(const Shape& shape);     // where that shape is
void FreeBulletShape(btCompoundShape& compound);       // frees the parts; the compound remains its owner's

struct Solid {
    float volume = 0;
    Vector3 center;
};
Solid SolidOf(const Shape& shape);
