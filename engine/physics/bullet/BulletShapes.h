// Our shapes as Bullet's, and what they weigh.
#pragma once

#include "engine/physics/shapes/Shape.h"

#include <LinearMath/btTransform.h>

class btCollisionShape;
class btCompoundShape;

inline btVector3 ToBullet(Vector3 v) { return {v.x, v.y, v.z}; }
inline Vector3 FromBullet(const btVector3& v) { return {v.x(), v.y(), v.z()}; }

btCollisionShape* MakeBulletShape(const Shape& shape); // none for a shape without extent
btTransform PoseOfBulletShape(const Shape& shape);     // where that stands
void FreeBulletShape(btCompoundShape& compound);       // the parts; the compound stays its owner's

struct Solid {
    float volume = 0;
    Vector3 center;
};
Solid SolidOf(const Shape& shape);
