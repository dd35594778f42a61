// Shapes made of simple solids, as deposits are cut out of the flesh.
#pragma once

#include "game/terrain/CarvePrimitive.h"

#include <span>

namespace DepositCarveShape {
struct Sphere {
    Vector3 centre;
    float radius = 0;
};
Sphere BoundingSphere(std::span<const CarvePrimitive> primitives);

// To the nearest surface, negative inside one of them; the largest float when there are none.
float Distance(std::span<const CarvePrimitive> primitives, Vector3 point);

Quaternion Normalized(Quaternion rotation); // as it is, but none for one of no length
}
