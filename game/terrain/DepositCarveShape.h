// The body of a deposit's template as a few simple solids, used to measure, sample and cut the ground
#pragma once

#include "engine/objects/Component.h"
#include "game/terrain/CarvePrimitive.h"

#include <span>
#include <vector>

class DepositCarveShape : public Component {
    COMPONENT(DepositCarveShape, Component);

public:
    using Shape = std::span<const CarvePrimitive>;
    static constexpr size_t MaxPrimitives = 32;

    std::vector<CarvePrimitive> primitives{CarvePrimitive::Sphere({}, 0.3f)};
    float padding = 0.04f; // by which the hole is larger than the body

    // Inflated by that much, then placed
    static std::vector<CarvePrimitive> Place(Shape shape, Vector3 position, Quaternion rotation, float scale,
                                             float inflate);

    struct Sphere {
        Vector3 centre;
        float radius = 0;
    };
    static Sphere BoundingSphere(Shape shape);

    // To the nearest surface, negative inside a solid; the largest float if there are none
    static float Distance(Shape shape, Vector3 point);

    // Points all over the surface of the solids' union when each solid is inflated by that much
    static std::vector<Vector3> SurfacePoints(Shape shape, float inflate, float spacing, int maxPoints);

    static Quaternion Normalized(Quaternion rotation); // zero-length rotations become the identity
};
