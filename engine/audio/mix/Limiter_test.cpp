#include "engine/audio/mix/Limiter.h"

#include "engine/audio/mix/Effects.h"
#include "engine/math/Scalar.h"

#include <doctest/doctest.h>
#include <vector>

TEST_CASE("sound that is too loud for the card is turned down in time, and never clipped") {
    // A steady level with three peaks: one alone, one after many small ones, and a long one.
    constexpr int Frames = 2 * SampleRate;
    std::vector<float> stereo(2 * Frames, 0.1f);
    auto left = [&](int frame) -> float& { return stereo[size_t(2 * frame)]; };
    left(10'000) = -4;
    for (int i = 30'000; i < 30'300; ++i) left(i) = 0.8f + float(i - 30'000) / 100;
    for (int i = 50'000; i < 60'000; ++i) left(i) = 3 * Sin(float(i) * 0.05f);

    Limiter limiter;
    for (int done = 0; done < Frames; done += 611) // as a sound card may ask for them
        limiter.Process(&stereo[size_t(2 * done)], std::min(611, Frames - done));

    float peak = 0, jump = 0;
    for (int i = Limiter::Delay + 1; i < Frames; ++i) {
        peak = Max(peak, Abs(left(i)));
        jump = Max(jump,
                   Abs(stereo[size_t(2 * i + 1)] - stereo[size_t(2 * i - 1)]) / 0.1f); // of the steady side
    }
    CHECK(peak <= Limiter::Ceiling * 1.0001f);
    CHECK(peak > Limiter::Ceiling * 0.99f);
    CHECK(jump < 0.01f);
    CHECK(left(10'000 + Limiter::Delay) < -0.8f); // the peak itself, not the samples beside it
    CHECK(left(29'900) == doctest::Approx(0.1));  // half a second later nothing is left of it
}
