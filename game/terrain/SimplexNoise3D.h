// Smooth random values in space, in about -1..1, the same on every machine. They give the egg's flesh its layers and
// veins.
#pragma once

#include "engine/math/Vector.h"

struct SimplexNoise3D {
    static float Noise(float x, float y, float z);
    static float Noise(Vector3 p) { return Noise(p.x, p.y, p.z); }
};
