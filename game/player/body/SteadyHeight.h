// A walking body's height, without the jolts of steps. A soft spring follows the ground and anticipates how fast it
// rises, so that the body hardly lags behind on stairs or overshoots the last one.
#pragma once

#include "engine/math/Scalar.h"

class SteadyHeight {
public:
    // Returns how far above its true height to show the body.
    float Follow(float height, bool grounded, float deltaTime) {
        constexpr float softness = 0.1f, memory = 0.1f; // seconds
        constexpr float foresight = 0.5f;               // how much of the lag it makes up for
        constexpr float most = 0.35f;                   // metres from the true height
        float rise = height - _height;
        _height = height;
        if (Abs(rise) > 1) return _offset = _speed = _climb = 0; // it was teleported
        if (deltaTime <= 0) return _offset;
        _climb = grounded ? Lerp(_climb, rise / deltaTime, 1 - Exp(-deltaTime / memory)) : 0;

        // In the air, the body falls as it is, and the remaining offset disappears.
        if (grounded) _offset -= rise;
        float rate = 2 / softness, target = _climb * softness * foresight, away = _offset - target;
        float step = (_speed + rate * away) * deltaTime, keep = Exp(-rate * deltaTime);
        _speed = (_speed - rate * step) * keep;
        _offset = Clamp(target + (away + step) * keep, -most, most);
        return _offset;
    }

private:
    float _height = 0, _offset = 0;
    float _speed = 0; // the shown height's
    float _climb = 0; // the speed of the ground under the feet
};
