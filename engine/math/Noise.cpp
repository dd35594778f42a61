// Each integer point has the value 0.5 and a slope in a random direction. In between, the four corners'
// slopes are mixed.
#include "engine/math/Noise.h"

#include "engine/base/Hash.h"
#include "engine/math/Scalar.h"

namespace {

// The height at (x, y) of the slope through the corner.
float Slope(int cornerX, int cornerY, float x, float y) {
    uint32_t direction = MixBits(uint32_t(cornerX) * 0x9E3779B1u ^ MixBits(uint32_t(cornerY)));
    switch (direction & 7) {
    case 0: return x + y;
    case 1: return x - y;
    case 2: return -x + y;
    case 3: return -x - y;
    case 4: return 1.41421356f * x;
    case 5: return -1.41421356f * x;
    case 6: return 1.41421356f * y;
    default: return -1.41421356f * y;
    }
}

float Fade(float t) { return t * t * t * (t * (t * 6 - 15) + 10); }
}

float GradientNoise(float x, float y) {
    float wholeX = __builtin_floorf(x), wholeY = __builtin_floorf(y);
    int cornerX = ToInt(wholeX), cornerY = ToInt(wholeY);
    x -= wholeX, y -= wholeY;
    auto slope = [&](int right, int up) {
        return Slope(int(uint32_t(cornerX) + right), int(uint32_t(cornerY) + up), x - right, y - up);
    };
    float low = LerpUnclamped(slope(0, 0), slope(1, 0), Fade(x));
    float high = LerpUnclamped(slope(0, 1), slope(1, 1), Fade(x));
    return 0.5f + 0.5f * LerpUnclamped(low, high, Fade(y));
}
