// A simple solid that is cut out of the flesh, or that healing leaves open, in the terrain's local space
#pragma once

#include "engine/data/Type.h"
#include "engine/math/Quaternion.h"

enum class CarvePrimitiveType : uint8_t { Sphere, Box, Capsule };
ENUM(CarvePrimitiveType);

struct CarvePrimitive {
    CarvePrimitiveType type = CarvePrimitiveType::Sphere;
    Vector3 center;
    Quaternion rotation;
    Vector3 size; // sphere: radius; box: edges; capsule along y: radius and total length

    float BoundingRadius() const;
    static CarvePrimitive Sphere(Vector3 center, float radius) {
        return {CarvePrimitiveType::Sphere, center, {}, {radius, 0, 0}};
    }

    RECORD(CarvePrimitive);
};
