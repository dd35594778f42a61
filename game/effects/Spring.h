// A damped spring in one dimension. The owner sets strength, damper and target, then reads the value.
#pragma once

#include "engine/math/Scalar.h"

struct Spring {
    float strength = 0, damper = 0; // per second squared, per second
    float target = 0, velocity = 0, value = 0;

    void Update(float time) {
        constexpr float LongestStep = 1.0f / 60;
        while (time > 0) {
            float step = Min(time, LongestStep);
            velocity += step * ((target - value) * strength - velocity * damper);
            value += step * velocity;
            time -= step;
        }
    }
    void Reset() { velocity = value = 0; }
};
