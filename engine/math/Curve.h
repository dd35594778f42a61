// A function of time through given keys: a cubic between two keys, with the tangents they ask for, and
// constant outside them.
#pragma once

#include "engine/math/Vector.h"

#include <vector>

struct CurveKey {
    float time = 0, value = 0;
    float inTangent = 0, outTangent = 0; // slopes before and after the key
};

struct Curve {
    std::vector<CurveKey> keys; // sorted by time

    static Curve Linear(Vector2 from, Vector2 to);
    static Curve EaseInOut(Vector2 from, Vector2 to); // with flat ends

    bool HasKeys() const { return !keys.empty(); }
    float Evaluate(float time) const; // 0 without keys
};
