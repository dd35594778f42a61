#include "engine/render/LightCells.h"

#include "engine/render/Lamp.h"
#include "engine/render/View.h"

#include <cmath>
#include <cstring>

namespace {

constexpr float FirstDepth = 1; // the first slice reaches a little farther, the last one for ever
constexpr float LastDepth = 80;

struct Box {
    Vector3 min, max;
    float SqrDistance(Vector3 p) const { return (p - Max(min, Min(max, p))).SqrLength(); }
};

// Whether a cone can touch a sphere.
bool Touches(const Lamp& light, Vector3 apex, Vector3 axis, Vector3 center, float radius) {
    Vector3 v = center - apex;
    float along = Dot(v, axis), across = std::sqrt(Max(v.SqrLength() - along * along, 0.0f));
    if (along < -radius || along > light.range + radius) return false;
    return std::cos(light.cone) * across - std::sin(light.cone) * along <= radius;
}
}

void LightCells::Fill(const View& view, std::span<const Lamp> lamps, int firstNumber) {
    std::memset(lights, 255, sizeof lights);
    sliceScale = Slices / std::log2(LastDepth / FirstDepth);
    sliceOffset = -std::log2(FirstDepth) * sliceScale;

    // Slopes of the column borders: x = slope * depth with perspective, otherwise x = slope.
    const Matrix4& projection = view.projection;
    bool hasPerspective = projection.columns[2].w != 0;
    float depths[Slices + 1];
    for (int i = 0; i <= Slices; ++i) depths[i] = std::exp2((float(i) - sliceOffset) / sliceScale);
    depths[0] = -1e5f, depths[Slices] = 1e5f;
    auto border = [&](int i, int count, float scale) { return (2.0f * float(i) / float(count) - 1) / scale; };
    auto extent = [&](float low, float high, float near, float far, float& min, float& max) {
        near = hasPerspective ? Max(near, 0.0f) : 1, far = hasPerspective ? far : 1;
        min = Min(low * near, low * far), max = Max(high * near, high * far);
    };

    int number = firstNumber;
    for (const Lamp& light : lamps) {
        Vector3 center = view.toView.Point(light.center), apex = view.toView.Point(light.position);
        Vector3 axis = view.toView.Direction(light.direction);
        float reach2 = light.radius * light.radius;
        for (int z = 0; z < Slices; ++z) {
            float near = depths[z], far = depths[z + 1];
            if (center.z + light.radius < near || center.z - light.radius > far) continue;
            // Of a long slice, only the part that the sphere covers counts.
            near = Max(near, center.z - light.radius), far = Min(far, center.z + light.radius);
            for (int y = 0; y < Rows; ++y) {
                Box box;
                box.min.z = near, box.max.z = far;
                extent(border(y, Rows, projection.columns[1].y), border(y + 1, Rows, projection.columns[1].y),
                       near, far, box.min.y, box.max.y);
                if (center.y + light.radius < box.min.y || center.y - light.radius > box.max.y) continue;
                for (int x = 0; x < Columns; ++x) {
                    extent(border(x, Columns, projection.columns[0].x),
                           border(x + 1, Columns, projection.columns[0].x), near, far, box.min.x, box.max.x);
                    if (box.SqrDistance(center) > reach2) continue;
                    if (light.cone > 0 && !Touches(light, apex, axis, (box.min + box.max) * 0.5f,
                                                   (box.max - box.min).Length() * 0.5f))
                        continue;
                    uint8_t* list = lights[z][y][x];
                    auto* end = static_cast<uint8_t*>(std::memchr(list, 255, Most));
                    if (end) *end = uint8_t(number);
                }
            }
        }
        ++number;
    }
}
