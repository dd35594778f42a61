// Space is divided into simplices: cubes skewed along their diagonal, each split into six. Each of the four corners
// around a point contributes to its value, with a gradient from a hash of the corner's cell. All hashes stay below 289,
// so integers are enough.
#include "game/terrain/SimplexNoise3D.h"

namespace {

int Mod289(int x) { return (x % 289 + 289) % 289; }
int Permute(int x) { return (x * 34 + 1) * x % 289; }
float TaylorInvSqrt(float r) { return 1.7928429f - 0.85373473f * r; }

// One of 49 directions on an octahedron
Vector3 Slope(int hash) {
    int j = hash % 49;
    float x = float(j / 7) * (2.0f / 7) - 13.0f / 14;
    float y = float(j % 7) * (2.0f / 7) - 13.0f / 14;
    float z = 1 - Abs(x) - Abs(y);
    if (z <= 0) { // the lower half is folded out over the corners
        x -= x < 0 ? -1.0f : 1.0f;
        y -= y < 0 ? -1.0f : 1.0f;
    }
    Vector3 gradient{x, y, z};
    return gradient * TaylorInvSqrt(gradient.SqrLength());
}

float Share(Vector3 offset, int hash) {
    float near = Max(0.6f - offset.SqrLength(), 0);
    near *= near;
    return near * near * Dot(Slope(hash), offset);
}
}

float SimplexNoise3D::Noise(float x, float y, float z) {
    float skew = (x + y + z) * (1.0f / 3);
    float i = __builtin_floorf(x + skew), j = __builtin_floorf(y + skew), k = __builtin_floorf(z + skew);
    float unskew = (i + j + k) * (1.0f / 6);
    Vector3 p0{x - i + unskew, y - j + unskew, z - k + unskew};

    // Which of the six simplices: from the first corner along the longest offset, then the middle one
    int xy = p0.x >= p0.y, yz = p0.y >= p0.z, zx = p0.z > p0.x;
    Vector3Int c1{xy & !zx, yz & !xy, zx & !yz}; // 1 where the coordinate is the largest
    Vector3Int c2{xy | !zx, yz | !xy, zx | !yz}; // 1 where it isn't the smallest

    constexpr float Third = 1.0f / 3, Sixth = 1.0f / 6;
    auto offset = [&](Vector3Int corner, float by) {
        return Vector3{p0.x - float(corner.x) + by, p0.y - float(corner.y) + by, p0.z - float(corner.z) + by};
    };
    int ci = Mod289(ToInt(i)), cj = Mod289(ToInt(j)), ck = Mod289(ToInt(k));
    auto hash = [&](Vector3Int corner) {
        return Permute(Permute(Permute(ck + corner.z) + cj + corner.y) + ci + corner.x);
    };
    return 42 * (Share(p0, hash({0, 0, 0})) + Share(offset(c1, Sixth), hash(c1)) +
                 Share(offset(c2, Third), hash(c2)) + Share(offset({1, 1, 1}, 0.5f), hash({1, 1, 1})));
}
