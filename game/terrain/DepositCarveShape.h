// The body of a deposit's template as a few simple solids. With them the ground is measured, sampled and cut.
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

    // Grown by so much, then put into place.
    static std::vector<CarvePrimitive> Place(Shape shape, Vector3 position, Quaternion rotation, float scale,
                                             float inflate);

    struct Sphere {
        Vector3 centre;
        float radius = 0;
    };
    static Sphere BoundingSphere(Shape shape);

    // To the nearest surface, negative inside one of them; the largest float when there are none.
    static float Distance(Shape shape, Vector3 point);

    // Points all over the surface that the solids have together when each is grown by so much.
    static std::vector<Vector3> SurfacePoints(Shape shape, float inflate, float spacing, int maxPoints);

    static Quaternion Normalized(Quaternion rotation); // as it is, but none for one of no length
};
