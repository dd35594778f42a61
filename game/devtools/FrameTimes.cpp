/*
 * Counts frames by their length in milliseconds and derives the figures from these counts.
 */
#include "game/devtools/FrameTimes.h"

#include "engine/math/Scalar.h"

#include <numeric>

void FrameTimes::Add(float seconds) {
    if (seconds <= 0) return;
    ++_histogram[size_t(Clamp(RoundToInt(seconds * 1000), 0, MaxFrameMs))];
    ++_count;
    _seconds += seconds;
}

float FrameTimes::OnePercentLow() const {
    if (!_count) return 0;
    // Walks up from the fastest frames until 99 in 100 are counted: of 250 frames, 248. Below 100
    // frames it reaches the slowest one.
    int wanted = _count - _count / 100, counted = 0, milliseconds = 0;
    while ((counted += _histogram[size_t(milliseconds)]) < wanted) ++milliseconds;
    return 1000 / float(Max(milliseconds, 1));
}

int FrameTimes::Hitches() const {
    constexpr int noticed = 100; // milliseconds
    return std::accumulate(_histogram.begin() + noticed, _histogram.end(), 0);
}
