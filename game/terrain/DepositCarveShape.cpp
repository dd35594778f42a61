#include "game/terrain/DepositCarveShape.h"

#include "engine/math/Shapes.h"

#include <limits>

COMPONENT_CLASS(DepositCarveShape) { FIELDS(primitives, padding); }

Quaternion DepositCarveShape::Normalized(Quaternion rotation) {
    return Dot(rotation, rotation) < 1e-8f ? Quaternion() : rotation;
}

static float HalfCore(const CarvePrimitive& capsule) { // from its middle to the centre of each cap
    return Max(0, capsule.size.y / 2 - capsule.size.x);
}

static CarvePrimitive Grown(CarvePrimitive primitive, float by) {
    switch (primitive.type) {
    case CarvePrimitiveType::Box: primitive.size += Vector3::One() * (2 * by); break;
    case CarvePrimitiveType::Capsule: primitive.size.y += 2 * by; [[fallthrough]];
    default: primitive.size.x += by;
    }
    return primitive;
}

std::vector<CarvePrimitive> DepositCarveShape::Place(Shape shape, Vector3 position, Quaternion rotation,
                                                     float scale, float inflate) {
    std::vector<CarvePrimitive> placed;
    for (const CarvePrimitive& primitive : shape.first(std::min(shape.size(), MaxPrimitives))) {
        CarvePrimitive grown = Grown(primitive, inflate);
        placed.push_back({grown.type, position + rotation * (grown.center * scale),
                          rotation * Normalized(grown.rotation), grown.size * scale});
    }
    return placed;
}

DepositCarveShape::Sphere DepositCarveShape::BoundingSphere(Shape shape) {
    if (shape.empty()) return {};
    auto boxOf = [](const CarvePrimitive& primitive) {
        return Bounds::Around(primitive.center, Vector3::One() * (primitive.BoundingRadius() * 2));
    };
    Bounds box = boxOf(shape[0]);
    for (const CarvePrimitive& primitive : shape) box.Encapsulate(boxOf(primitive));

    Sphere sphere{box.Center()};
    for (const CarvePrimitive& primitive : shape)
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
        float half = HalfCore(primitive);
        p.y -= Clamp(p.y, -half, half);
        return p.Length() - size.x;
    }
    case CarvePrimitiveType::Sphere: return p.Length() - size.x;
    default: return std::numeric_limits<float>::max();
    }
}

float DepositCarveShape::Distance(Shape shape, Vector3 point) {
    float nearest = std::numeric_limits<float>::max();
    for (const CarvePrimitive& primitive : shape) nearest = Min(nearest, DistanceTo(primitive, point));
    return nearest;
}

namespace {
// Spreads points evenly over a sphere
Vector3 SpiralDirection(int i, int count) {
    constexpr float GoldenAngle = 2.3999631f;
    float y = 1 - (float(i) + 0.5f) * 2 / float(count), ring = Sqrt(Max(0, 1 - y * y));
    return {Cos(float(i) * GoldenAngle) * ring, y, Sin(float(i) * GoldenAngle) * ring};
}

int SphereCount(float radius, float spacing) {
    return std::max(8, CeilToInt(4 * Pi * radius * radius / (spacing * spacing)));
}

template <class Add>
void ForBoxPoints(Vector3 size, float spacing, Add&& add) {
    float edges[] = {size.x, size.y, size.z};
    for (int axis = 0; axis < 3; ++axis) {
        int u = (axis + 1) % 3, v = (axis + 2) % 3;
        int columns = std::max(1, CeilToInt(edges[u] / spacing)),
            rows = std::max(1, CeilToInt(edges[v] / spacing));
        for (float side : {-0.5f, 0.5f}) {
            for (int k = 0; k <= columns; ++k) {
                for (int l = 0; l <= rows; ++l) {
                    float at[3];
                    at[axis] = side * edges[axis];
                    at[u] = edges[u] * (float(k) / float(columns) - 0.5f);
                    at[v] = edges[v] * (float(l) / float(rows) - 0.5f);
                    add(Vector3{at[0], at[1], at[2]});
                }
            }
        }
    }
}

template <class Add>
void ForCapsulePoints(float radius, float half, float spacing, Add&& add) {
    int rows = std::max(1, CeilToInt(2 * half / spacing));
    int around = std::max(6, CeilToInt(2 * Pi * radius / spacing));
    for (int i = 0; half > 0 && i <= rows; ++i) {
        for (int j = 0; j < around; ++j) {
            float angle = float(j) * 2 * Pi / float(around);
            add(Vector3{radius * Cos(angle), half * (2 * float(i) / float(rows) - 1), radius * Sin(angle)});
        }
    }
    for (int i = 0, count = SphereCount(radius, spacing); i < count; ++i) {
        Vector3 way = SpiralDirection(i, count);
        add(way * radius + Vector3{0, way.y < 0 ? -half : half, 0});
    }
}

template <class Add>
void ForSurfacePoints(const CarvePrimitive& primitive, float spacing, Add&& add) {
    Quaternion rotation = DepositCarveShape::Normalized(primitive.rotation);
    auto place = [&](Vector3 local) { add(primitive.center + rotation * local); };
    if (primitive.type == CarvePrimitiveType::Box) return ForBoxPoints(primitive.size, spacing, place);
    float half = primitive.type == CarvePrimitiveType::Capsule ? HalfCore(primitive) : 0;
    ForCapsulePoints(primitive.size.x, half, spacing, place);
}
}

// If there are too many points, they are spread again, further apart; after some tries, every nth of them must do.
std::vector<Vector3> DepositCarveShape::SurfacePoints(Shape shape, float inflate, float spacing,
                                                      int maxPoints) {
    constexpr int Tries = 5;
    std::vector<Vector3> points;
    size_t most = size_t(std::max(maxPoints, 1));
    spacing = Max(spacing, 0.001f);
    for (int attempt = 0;; ++attempt) {
        points.clear();
        for (const CarvePrimitive& primitive : shape)
            ForSurfacePoints(Grown(primitive, inflate), spacing, [&](Vector3 point) {
                if (Distance(shape, point) >= inflate - spacing / 4) points.push_back(point);
            });
        if (points.size() <= most) return points;
        if (attempt == Tries) break;
        spacing *= Sqrt(float(points.size()) / float(most)) * 1.02f;
    }
    size_t stride = (points.size() + most - 1) / most, kept = 0;
    for (size_t i = 0; i < points.size(); i += stride) points[kept++] = points[i];
    points.resize(kept);
    return points;
}
