#include "engine/audio/Loudness.h"

#include "engine/audio/mix/Effects.h"
#include "engine/math/Scalar.h"

#include <doctest/doctest.h>

TEST_CASE("loudness follows the ear, and peaks between samples are found") {
    struct {
        float hertz, decibels, seconds;
    } tones[] = {{997, -23, 10}, {997, -46, 10}, {997, -20, 5}};
    Loudness loudness;
    std::vector<float> stereo;
    for (auto& tone : tones)
        for (int i = 0; i < int(tone.seconds * SampleRate); ++i)
            for (int side = 0; side < 2; ++side)
                stereo.push_back(ToGain(tone.decibels) *
                                 Sin(2 * Pi * Repeat(tone.hertz * float(i) / SampleRate, 1)));
    loudness.Add(stereo.data(), int(stereo.size() / 2));
    std::span<const double> powers = loudness.Powers();
    REQUIRE(powers.size() == 250);
    CHECK(Loudness::Integrated(powers.first(100)) == doctest::Approx(-23).epsilon(0.005));
    CHECK(loudness.Integrated() == doctest::Approx(-21.8).epsilon(0.01)); // the soft part doesn't count

    // A quarter of the sample rate, sampled off its crests.
    stereo.clear();
    for (int i = 0; i < 4800; ++i) stereo.insert(stereo.end(), 2, Sin(Pi / 2 * float(i % 4) + Pi / 4));
    Loudness crests;
    crests.Add(stereo.data(), 4800);
    CHECK(crests.TruePeak() == doctest::Approx(0).epsilon(0.2));
}
