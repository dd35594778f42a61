/*
 * Checks curves, gradients and eases against fixed values, slopes measured from small differences,
 * and a limit on the change per step.
 */
#include "engine/math/Curve.h"
#include "engine/math/Ease.h"
#include "engine/math/Gradient.h"

#include <doctest/doctest.h>

TEST_CASE("curves pass through their keys with the tangents asked for and are constant outside") {
    // Leaves the first key at slope 4, is flat at its peak at 0.35 and reaches the last key at
    // slope -1.5.
    Curve swing{{{0, 0, 0, 4}, {0.35f, 1, 0, 0}, {1, 0, -1.5f, 0}}};
    CHECK(swing.Evaluate(-1) == 0);
    CHECK(swing.Evaluate(0.35f) == 1);
    CHECK(swing.Evaluate(2) == 0);
    auto slope = [&](float t) { return (swing.Evaluate(t + 0.001f) - swing.Evaluate(t - 0.001f)) / 0.002f; };
    // Sampled 0.0011 from the end, so that both points, 0.0001 and 0.0021, lie inside the curve;
    // from 0 on down it is constant and would halve the slope.
    CHECK(slope(0.0011f) == doctest::Approx(4).epsilon(0.02));
    CHECK(Abs(slope(0.35f)) < 0.05f);
    CHECK(slope(0.9989f) == doctest::Approx(-1.5f).epsilon(0.02));

    // The slope is 10 / 2 = 5, so half a unit after the first key gives 10 + 2.5.
    CHECK(Curve::Linear({1, 10}, {3, 20}).Evaluate(1.5f) == doctest::Approx(12.5f));
    // With flat ends the cubic is t * t * (3 - 2 * t): 0.0625 * 2.5 = 0.15625.
    CHECK(Curve::EaseInOut({0, 0}, {1, 1}).Evaluate(0.25f) == doctest::Approx(0.15625f));
    CHECK(Curve{{{1, 1}, {1, 2}, {1, 3}}}.Evaluate(1) == 1); // keys at one time
    CHECK(Curve().Evaluate(1) == 0);
    CHECK(!Curve().HasKeys());
}

TEST_CASE("gradients mix neighbouring keys") {
    // Two colour keys at 0.6 make a hard change from red to blue. The alpha keys have times of
    // their own, so at 0.4 the colour is halfway between its keys while alpha is 0.4.
    Gradient heat{{{0.2f, {0, 1, 0}}, {0.6f, {1, 0, 0}}, {0.6f, {0, 0, 1}}}, {{0, 0}, {1, 1}}};
    CHECK(heat.Evaluate(0) == Color(0, 1, 0, 0));
    Color middle = heat.Evaluate(0.4f);
    CHECK(middle.r == doctest::Approx(0.5f));
    CHECK(middle.a == doctest::Approx(0.4f));
    CHECK(heat.Evaluate(1) == Color(0, 0, 1, 1));
    CHECK(Gradient().Evaluate(0.5f) == Color());
}

TEST_CASE("eases run from 0 to 1 without a jump; in and out mirror each other") {
    // Punch has to stay the last ease, or those after it go untested.
    for (int i = 0; i <= int(Ease::Punch); ++i) {
        CAPTURE(i);
        Ease ease = Ease(i);
        CHECK(Evaluate(ease, -1) == 0);
        CHECK(Evaluate(ease, 1) == (ease == Ease::Punch ? 0 : 1));
        float largest = 0;
        for (int step = 1; step <= 1000; ++step) {
            float change = Evaluate(ease, float(step) / 1000) - Evaluate(ease, float(step - 1) / 1000);
            largest = Max(largest, Abs(change));
        }
        CHECK(largest < 0.05f);
    }
    // OutCubic is 1 - 0.5 cubed = 0.875; InOutQuart at 0.25 is half of 0.5 to the fourth, 0.03125.
    // OutBounce at 1 / 2.75 is where the first hop meets the ceiling.
    struct {
        Ease ease;
        float t, value;
    } cases[] = {{Ease::InQuad, 0.5f, 0.25f},          {Ease::OutCubic, 0.5f, 0.875f},
                 {Ease::InOutQuart, 0.25f, 0.03125f},  {Ease::OutSine, 0.5f, 0.707107f},
                 {Ease::InExpo, 0.5f, 0.03125f},       {Ease::OutCirc, 0.5f, 0.866025f},
                 {Ease::OutBounce, 1 / 2.75f, 1},      {Ease::OutBack, 0.5f, 1.087698f},
                 {Ease::InOutBack, 0.25f, -0.099682f}, {Ease::OutElastic, 0.15f, 1.353553f},
                 {Ease::OutElastic, 0.3f, 0.875f}};
    for (auto [ease, t, value] : cases) {
        CAPTURE(int(ease));
        CHECK(Evaluate(ease, t) == doctest::Approx(value));
    }
    float peak = 0;
    for (int i = 0; i < 1000; ++i) peak = Max(peak, Evaluate(Ease::Punch, float(i) / 1000));
    CHECK(peak == doctest::Approx(1).epsilon(0.001));
}
