#include "game/deposits/DepositCarveShape.h"

#include "engine/math/Shapes.h"

#include <limits>

Quaternion DepositCarveShape::Normalized(Quaternion rotation) {
    return Dot(rotation, rotation) < 1e-8f ? Quaternion() : rotation;
}

DepositCarveShape::Sphere DepositCarveShape::BoundingSphere(std::span<const CarvePrimitive> primitives) {
    if (primitives.empty()) return {};
    auto boxOf = [](const CarvePrimitive& primitive) {
        return Bounds::Around(primitive.center, Vector3::One() * (primitive.BoundingRadius() * 2));
    };
    Bounds box = boxOf(primitives[0]);
    for (const CarvePrimitive& primitive : primitives) box.Encapsulate(boxOf(primitive));

    Sphere sphere{box.Center()};
    for (const CarvePrimitive& primitive : primitives)
        sphere.radius =
            Max(sphere.radius, ::Distance(primitive.center, sphere.centre) + primitive.BoundingRadius());
    return sphere;
}

static float DistanceTo(const CarvePrimitive& primitive, Vector3 point) {
    Vector3 p = DepositCarveShape::Normalized(primitive.rotation).Inverse() * (point - primitive.center);
    Vector3 size = primitive.size;
    switch (primitive.type) {
    case CarvePrimitiveType::Box: {
        Vector3 out = Vector3{Abs(p.x), Abs(p.y), Abs(p.z)} - size / 2;
        return Max(out, Vector3()).Length() + Min(Max(out.x, Max(out.y, out.z)), 0);
    }
    case CarvePrimitiveType::Capsule: {
        float half = Max(0, size.y / 2 - size.x);
        p.y -= Clamp(p.y, -half, half);
        return p.Length() - size.x;
    }
    case CarvePrimitiveType::Sphere: return p.Length() - size.x;
    default: return std::numeric_limits<float>::max();
    }
}

float DepositCarveShape::Distance(std::span<const CarvePrimitive> primitives, Vector3 point) {
    float nearest = std::numeric_limits<float>::max();
    for (const CarvePrimitive& primitive : primitives) nearest = Min(nearest, DistanceTo(primitive, point));
    return nearest;
}
