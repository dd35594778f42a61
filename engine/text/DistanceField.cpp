// Squared distances to the nearest pixel of a set are found along rows, then along columns (Felzenszwalb and
// Huttenlocher): each pixel is a parabola, and the lowest one counts. Pixels that are partly covered say
// where in them the outline runs.
#include "engine/text/DistanceField.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float Far = 1e10f;

// The squared distances of one row or column, in place.
void Transform(float* values, int count, int stride) {
    static thread_local std::vector<float> heights, borders;
    static thread_local std::vector<int> tops;
    heights.resize(size_t(count)), tops.resize(size_t(count)), borders.resize(size_t(count) + 1);
    float *f = heights.data(), *z = borders.data();
    int* v = tops.data();
    for (int i = 0; i < count; ++i) f[i] = values[i * stride];

    int last = 0;
    v[0] = 0, z[0] = -Far, z[1] = Far;
    for (int i = 1; i < count; ++i) {
        float crossing;
        do {
            int top = v[last];
            crossing = (f[i] - f[top] + float(i * i - top * top)) / float(2 * (i - top));
        } while (crossing <= z[last] && --last >= 0);
        ++last;
        v[last] = i, z[last] = crossing, z[last + 1] = Far;
    }
    for (int i = 0, k = 0; i < count; ++i) {
        while (z[k + 1] < float(i)) ++k;
        float way = float(i - v[k]);
        values[i * stride] = f[v[k]] + way * way;
    }
}
}

DistanceField::DistanceField(const uint8_t* coverage, int pitch, int innerWidth, int innerHeight, int spread)
    : width(innerWidth + 2 * spread), height(innerHeight + 2 * spread) {
    size_t count = size_t(width) * size_t(height);
    static thread_local std::vector<float> outside, inside;
    outside.assign(count, Far), inside.assign(count, 0);
    for (int y = 0; y < innerHeight; ++y)
        for (int x = 0; x < innerWidth; ++x) {
            float covered = float(coverage[y * pitch + x]) / 255, over = covered - 0.5f;
            size_t at = size_t(y + spread) * size_t(width) + size_t(x + spread);
            if (covered == 0) continue;
            outside[at] = over < 0 ? over * over : 0;
            inside[at] = covered == 1 ? Far : over > 0 ? over * over : 0;
        }
    for (float* field : {outside.data(), inside.data()}) {
        for (int x = 0; x < width; ++x) Transform(field + x, height, width);
        for (int y = 0; y < height; ++y) Transform(field + y * width, width, 1);
    }
    values.resize(count);
    for (size_t i = 0; i < count; ++i) {
        float distance = std::sqrt(outside[i]) - std::sqrt(inside[i]);
        values[i] = uint8_t(std::clamp(128 - distance * 128 / float(spread), 0.0f, 255.0f));
    }
}
