// Squared distances to the nearest pixel of a set are found along rows, then along columns (Felzenszwalb and
// Huttenlocher): each pixel is a parabola, and the lowest one counts. Partly covered pixels show where the
// outline runs through them.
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

DistanceField::DistanceField(const Picture& twice, int spread) {
    // The pixels at double size start at even positions, with a margin around the picture.
    int oddLeft = twice.left & 1, oddTop = twice.top & 1;
    left = (twice.left - oddLeft) / 2 - spread, top = (twice.top + oddTop) / 2 + spread;
    width = (twice.width + oddLeft + 1) / 2 + 2 * spread,
    height = (twice.height + oddTop + 1) / 2 + 2 * spread;

    int columns = width * 2, rows = height * 2;
    size_t count = size_t(columns) * size_t(rows);
    static thread_local std::vector<float> outside, inside;
    outside.assign(count, Far), inside.assign(count, 0);
    for (int y = 0; y < twice.height; ++y)
        for (int x = 0; x < twice.width; ++x) {
            float covered = float(twice.coverage[y * twice.pitch + x]) / 255, over = covered - 0.5f;
            if (covered == 0) continue;
            size_t at = size_t((y + 2 * spread + oddTop) * columns + x + 2 * spread + oddLeft);
            outside[at] = over < 0 ? over * over : 0;
            inside[at] = covered == 1 ? Far : over > 0 ? over * over : 0;
        }
    for (float* field : {outside.data(), inside.data()}) {
        for (int x = 0; x < columns; ++x) Transform(field + x, rows, columns);
        for (int y = 0; y < rows; ++y) Transform(field + y * columns, columns, 1);
    }

    // Each pixel gets the mean of four.
    values.resize(size_t(width) * size_t(height));
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            float sum = 0;
            for (int corner : {0, 1, columns, columns + 1}) {
                size_t at = size_t(y * 2 * columns + x * 2 + corner);
                sum += std::sqrt(outside[at]) - std::sqrt(inside[at]);
            }
            values[size_t(y * width + x)] =
                uint8_t(std::clamp(128.5f - sum / 8 * 128 / float(spread), 0.0f, 255.0f));
        }
}
