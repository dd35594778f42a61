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

struct Cone {
    Vector3 apex, axis;
    float range, cosine, sine;
    uint32_t Touches(Vector3 center, float radius) const { // a sphere
        Vector3 v = center - apex;
        float along = Dot(v, axis), across = std::sqrt(Max(v.SqrLength() - along * along, 0.0f));
        return uint32_t(along >= -radius) & uint32_t(along <= range + radius) &
               uint32_t(cosine * across - sine * along <= radius);
    }
};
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
    float columns[Columns + 1], rows[Rows + 1];
    auto place = [](float* borders, int count, float scale) {
        for (int i = 0; i <= count; ++i) borders[i] = (2.0f * float(i) / float(count) - 1) / scale;
    };
    place(columns, Columns, projection.columns[0].x), place(rows, Rows, projection.columns[1].y);

    int number = firstNumber;
    for (const Lamp& light : lamps) {
        Vector3 center = view.toView.Point(light.center);
        Cone cone{view.toView.Point(light.position), view.toView.Direction(light.direction), light.range,
                  std::cos(light.cone), std::sin(light.cone)};
        float reach2 = light.radius * light.radius;
        for (int z = 0; z < Slices; ++z) {
            float near = depths[z], far = depths[z + 1];
            if (center.z + light.radius < near || center.z - light.radius > far) continue;
            // Of a long slice, only the part that the sphere covers counts.
            near = Max(near, center.z - light.radius), far = Min(far, center.z + light.radius);
            float low = hasPerspective ? Max(near, 0.0f) : 1, high = hasPerspective ? far : 1;
            for (int y = 0; y < Rows; ++y) {
                float bottom = Min(rows[y] * low, rows[y] * high);
                float top = Max(rows[y + 1] * low, rows[y + 1] * high);
                if (center.y + light.radius < bottom || center.y - light.radius > top) continue;

                // Without branches, the processor does four columns at once.
                uint32_t isLit[Columns];
                for (int x = 0; x < Columns; ++x) {
                    Box box{{Min(columns[x] * low, columns[x] * high), bottom, near},
                            {Max(columns[x + 1] * low, columns[x + 1] * high), top, far}};
                    float radius = (box.max - box.min).Length() * 0.5f;
                    isLit[x] = uint32_t(box.SqrDistance(center) <= reach2) &
                               (uint32_t(light.cone <= 0) | cone.Touches((box.min + box.max) * 0.5f, radius));
                }
                for (int x = 0; x < Columns; ++x) {
                    if (!isLit[x]) continue;
                    uint8_t* list = lights[z][y][x];
                    auto* end = static_cast<uint8_t*>(std::memchr(list, 255, Most));
                    if (end) *end = uint8_t(number);
                }
            }
        }
        ++number;
    }
}
