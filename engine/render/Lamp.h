// A light as one picture uses it. For the renderer's own files.
#pragma once

#include "engine/math/Vector.h"

class Light;

struct Lamp {
    const Light* light;

    // What it reaches, except for the sun: a sphere, or a cone within it if the angle (half the cone's, in
    // radians) isn't 0.
    Vector3 position, direction;
    float range = 0, cone = 0;
    Vector3 center;
    float radius = 0;

    float weight = 0; // how much of the view it fills

    // Its shadows: their place's corner, as a share of the atlas, and half the width of their picture at one
    // metre; 0 if it has none.
    Vector2 shadowCorner;
    float shadowSlope = 0;
};
