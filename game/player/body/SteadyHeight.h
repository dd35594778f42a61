// The height of a body that walks, without the jolts of steps: a soft spring follows the ground, and knows
// how fast it rises, so that the body hardly lags behind on stairs, nor flies on over the last one.
#pragma once

#include "engine/math/Scalar.h"

class SteadyHeight {
public:
    // How far above its true height the body is to be shown.
    float Follow(float height, bool grounded, float deltaTime) {
        constexpr float softness = 0.1f, memory = 0.1f; // seconds
        constexpr float foresight = 0.5f;               // the share of the lag that it makes up for
        constexpr float most = 0.35f;                   // metres from the truth
        float rise = height - _height;
        _height = height;
        if (Abs(rise) > 1) return _offset = _speed = _climb = 0; // it was put elsewhere
        if (deltaTime <= 0) return _offset;
        _climb = grounded ? Lerp(_climb, rise / deltaTime, 1 - Exp(-deltaTime / memory)) : 0;

        // In the air the body falls as it does, and what is left of the offset goes.
        if (grounded) _offset -= rise;
        float rate = 2 / softness, target = _climb * softness * foresight, away = _offset - target;
        float step = (_speed + rate * away) * deltaTime, keep = Exp(-rate * deltaTime);
        _speed = (_speed - rate * step) * keep;
        _offset = Clamp(target + (away + step) * keep, -most, most);
        return _offset;
    }

private:
    float _height = 0, _offset = 0;
    float _speed = 0; // of the shown height
    float _climb = 0; // of the ground below the feet
};
