/*
 * Evaluates colour and opacity apart, each from its own keys, through one search that is told by a
 * member pointer which field to mix.
 */
#include "engine/math/Gradient.h"

namespace {

// The mix of the two keys around `time`, or `none` without keys.
template <class Key, class Value>
Value Between(const std::vector<Key>& keys, Value Key::*value, float time, Value none) {
    if (keys.empty()) return none;
    size_t next = 0;
    while (next < keys.size() && keys[next].time <= time) ++next;
    if (next == 0) return keys.front().*value;
    if (next == keys.size()) return keys.back().*value;
    // Here a.time <= time < b.time, so the divisor is above 0. Of keys that share a time, the last
    // one counts from that time on.
    const Key &a = keys[next - 1], &b = keys[next];
    return Lerp(a.*value, b.*value, (time - a.time) / (b.time - a.time));
}
}

Color Gradient::Evaluate(float time) const {
    Color color = Between(colors, &ColorKey::color, time, Color());
    color.a = Between(alphas, &AlphaKey::alpha, time, 1.0f);
    return color;
}
