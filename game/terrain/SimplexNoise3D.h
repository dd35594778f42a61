// Smooth random values through space, about -1..1, the same on every machine. The egg's flesh gets its layers
// and veins from it.
#pragma once

#include "engine/math/Vector.h"

struct SimplexNoise3D {
    static float Noise(float x, float y, float z);
    static float Noise(Vector3 p) { return Noise(p.x, p.y, p.z); }
};
