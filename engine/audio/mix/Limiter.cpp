#include "engine/audio/mix/Limiter.h"

#include "engine/audio/mix/Effects.h"
#include "engine/math/Scalar.h"

void Limiter::Process(float* stereo, int frames) {
    for (float* frame = stereo; frame < stereo + 2 * frames; frame += 2) {
        for (int side = 0; side < 2; ++side) {
            float& held = _held[size_t(2 * _at + side)];
            _peak = Max(_peak, Abs(frame[side]));
            frame[side] = _gain * std::exchange(held, frame[side]);
        }
        _gain += _step;
        if (++_at % Stretch == 0) AimAtNextStretch();
    }
}

// By the end of the stretch that is let out next, the level must suit both it and the one after it, and be on
// the way down to what the later ones allow.
void Limiter::AimAtNextStretch() {
    constexpr float RisePerSecond = 2;
    int heard = _at / Stretch - 1;
    _allowed[size_t(heard)] = Ceiling / Max(std::exchange(_peak, 0), Ceiling);
    _at %= Delay;
    float target = Min(1, _gain + RisePerSecond * Stretch / SampleRate);
    for (int i = 0; i < Stretches; ++i) {
        float allowed = _allowed[size_t((heard + 1 + i) % Stretches)];
        target = Min(target, Lerp(allowed, 1, float(std::max(i - 1, 0)) / (Stretches - 1)));
    }
    _step = (target - _gain) / Stretch;
}
