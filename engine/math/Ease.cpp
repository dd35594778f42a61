// Each family is given by its "in" form. "Out" is the same run backwards, "in-out" half of each.
#include "engine/math/Ease.h"

#include "engine/math/Scalar.h"

namespace {

float Bounce(float t) { // the "out" form: four hops under a ceiling at 1, each smaller than the last
    constexpr float Steep = 7.5625f, Hop = 1 / 2.75f;
    if (t < Hop) return Steep * t * t;
    if (t < 2 * Hop) return Steep * (t - 1.5f * Hop) * (t - 1.5f * Hop) + 0.75f;
    if (t < 2.5f * Hop) return Steep * (t - 2.25f * Hop) * (t - 2.25f * Hop) + 0.9375f;
    return Steep * (t - 2.625f * Hop) * (t - 2.625f * Hop) + 0.984375f;
}

// The families in the order of the enumeration. `inOut`: for one half of the in-out form.
float In(int family, float t, bool inOut) {
    switch (family) {
    case 0: return t * t;
    case 1: return t * t * t;
    case 2: return t * t * t * t;
    case 3: return t * t * t * t * t;
    case 4: return 1 - Cos(t * Pi / 2);
    case 5: return Pow(2, 10 * (t - 1));
    case 6: return 1 - Sqrt(1 - t * t);
    case 7: return 1 - Bounce(1 - t);
    case 8: {
        // One tenth too far; the in-out form keeps that tenth over its half of the way.
        float pull = inOut ? 1.70158f * 1.525f : 1.70158f;
        return t * t * ((pull + 1) * t - pull);
    }
    default: {
        constexpr float Period = 0.3f;
        return -Pow(2, 10 * (t - 1)) * Sin((t - 1 - Period / 4) * 2 * Pi / Period);
    }
    }
}
}

float Evaluate(Ease ease, float t) {
    if (!(t > 0)) return 0;
    if (t >= 1) return ease == Ease::Punch ? 0 : 1;
    switch (ease) {
    case Ease::Linear: return t;
    case Ease::Spring: {
        float swing = Sin(t * Pi * (0.2f + 2.5f * t * t * t)) * Pow(1 - t, 2.2f);
        return (swing + t) * (1 + 1.2f * (1 - t));
    }
    case Ease::Punch:
        // Two full swings. The factor makes up for what has faded by the widest point of the first.
        return 1.8795f * Pow(2, -7 * t) * Sin(t * 4 * Pi) * (1 - t);
    default: break;
    }
    int index = int(ease) - int(Ease::InQuad), family = index / 3;
    switch (index % 3) {
    case 0: return In(family, t, false);
    case 1: return 1 - In(family, 1 - t, false);
    default: return t < 0.5f ? In(family, 2 * t, true) / 2 : 1 - In(family, 2 - 2 * t, true) / 2;
    }
}
