/*
 * Builds cubic curves from keys and evaluates them by finding the two keys around a time and
 * mixing their values and tangents.
 */
#include "engine/math/Curve.h"

Curve Curve::Linear(Vector2 from, Vector2 to) {
    float slope = to.x > from.x ? (to.y - from.y) / (to.x - from.x) : 0;
    return {{{from.x, from.y, slope, slope}, {to.x, to.y, slope, slope}}};
}

Curve Curve::EaseInOut(Vector2 from, Vector2 to) { return {{{from.x, from.y}, {to.x, to.y}}}; }

float Curve::Evaluate(float time) const {
    if (keys.empty()) return 0;
    if (!(time > keys.front().time)) return keys.front().value;
    if (time >= keys.back().time) return keys.back().value;
    // The returns above take NaN and times outside the keys, so the search finds a later key
    // before the end, and length is above 0 even where keys share a time.
    size_t next = 1;
    while (keys[next].time <= time) ++next;

    const CurveKey &a = keys[next - 1], &b = keys[next];
    float length = b.time - a.time, t = (time - a.time) / length, rest = 1 - t;
    float hermite = a.value * (1 + 2 * t) * rest * rest + b.value * t * t * (3 - 2 * t);
    return hermite + (a.outTangent * rest - b.inTangent * t) * t * rest * length;
}
