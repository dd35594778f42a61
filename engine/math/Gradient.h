// Colours over 0..1, linear between their keys and constant outside them. Opacity has keys of its own.
#pragma once

#include "engine/math/Vector.h"

#include <vector>

struct ColorKey {
    float time = 0;
    Color color; // its alpha is not used
};

struct AlphaKey {
    float time = 0, alpha = 1;
};

struct Gradient {
    std::vector<ColorKey> colors; // both sorted by time; if empty, white and opaque
    std::vector<AlphaKey> alphas;

    Color Evaluate(float time) const;
};
