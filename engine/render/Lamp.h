// A light as one picture uses it. For the renderer's own files.
#pragma once

#include "engine/math/Vector.h"

class Light;

struct Lamp {
    const Light* light;

    // What it reaches, but for the sun: a ball, and in it a cone when the angle (half of it, radians) is not
    // 0.
    Vector3 position, direction;
    float range = 0, cone = 0;
    Vector3 center;
    float radius = 0;

    float weight = 0; // how much of the view it fills

    // Its shadows: the corner of their place, as a part of the atlas, and half the width of their picture at
    // one metre; 0 when it has none.
    Vector2 shadowCorner;
    float shadowSlope = 0;
};
