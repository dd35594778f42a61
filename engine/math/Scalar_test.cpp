/*
 * Checks the scalar functions in three ways: against the C library in double over sampled ranges,
 * against exact results at special values, and by stepping SmoothDamp through simulated time.
 * WorstError does the sampling, and the WORST macro adapts a pair of functions to it. The accuracy
 * limits are in units of a float's last place, so they hold for large and small results alike.
 */
#include "engine/math/Scalar.h"

#include <cmath>
#include <doctest/doctest.h>
#include <initializer_list>

namespace {

// The largest error against the C library in double, in units of the result's last place.
template <class Ours, class Exact>
double WorstError(float from, float to, Ours ours, Exact exact) {
    double worst = 0;
    for (int i = 0; i <= 20000; ++i) {
        float x = from + (to - from) * float(i) / 20000;
        double truth = exact(double(x));
        float nearest = float(truth);
        // Both arguments are floats, so this is a float's gap: about 1.19e-7 for a result of 1.
        // Correct rounding alone may cost half of it, so a limit of 0.51 leaves a hundredth for
        // errors made before the rounding.
        double unit = std::nextafter(std::fabs(nearest), INFINITY) - std::fabs(nearest);
        worst = std::max(worst, std::fabs(ours(x) - truth) / unit);
    }
    return worst;
}
// The lambdas choose one overload: std::sin by itself names several functions, and the template
// couldn't deduce which is meant.
#define WORST(from, to, name, exact)                                                                         \
    WorstError(                                                                                              \
        from, to, [](float x) { return name(x); }, [](double x) { return exact(x); })
}

TEST_CASE("functions are accurate to the last place") {
    CHECK(WORST(-10, 10, Sin, std::sin) < 0.51);
    CHECK(WORST(-1e6f, 1e6f, Cos, std::cos) < 0.51);
    CHECK(WORST(-1.5f, 1.5f, Tan, std::tan) < 0.51);
    CHECK(WORST(-1, 1, Asin, std::asin) < 0.51);
    CHECK(WORST(-1, 1, Acos, std::acos) < 0.51);
    CHECK(WORST(-30, 30, Atan, std::atan) < 0.51);
    CHECK(WORST(-87, 88, Exp, std::exp) < 0.51);
    CHECK(WORST(1e-6f, 3, Log, std::log) < 0.51);
    CHECK(WORST(1e-6f, 1e4f, Log, std::log) < 0.51);
    // The exponent is double(2.2f), since 2.2 in double is a slightly different number and so a
    // different power.
    CHECK(WORST(
              0, 50, [](float x) { return Pow(x, 2.2f); },
              [](double x) { return std::pow(x, double(2.2f)); }) < 0.51);
    // Signed zeros matter here: with x = -5, y = 0 gives pi and y = -0 gives -pi.
    for (float y : {-2.0f, -0.0f, 0.0f, 3.0f}) {
        for (float x : {-5.0f, -0.0f, 0.0f, 5.0f})
            CHECK(Atan2(y, x) == float(std::atan2(double(y), double(x))));
    }
}

TEST_CASE("special values are exact") {
    float inf = INFINITY;
    CHECK(Sin(0) == 0);
    CHECK(Cos(0) == 1);
    CHECK(Sin(Pi / 2) == 1);
    CHECK(Asin(1.001f) == Pi / 2);
    CHECK(Exp(0) == 1);
    CHECK(Exp(100) == inf);
    CHECK(Log(1) == 0);
    CHECK(Log(0) == -inf);
    CHECK(std::isnan(Log(-1)));
    CHECK(std::isnan(Sin(inf)));
    // Negative bases keep their sign for odd whole exponents and lose it for even ones: -2 gives
    // -8 for 3 and 4 for 2.
    struct {
        float x, y, result;
    } powers[] = {{10, 2, 100}, {2, -1, 0.5f}, {-2, 3, -8}, {-2, 2, 4},     {0, 0, 1},
                  {0, 2, 0},    {0, -1, inf},  {1, inf, 1}, {0.5f, inf, 0}, {7, 1, 7}};
    for (auto [x, y, result] : powers) CHECK(Pow(x, y) == result);
    CHECK(std::isnan(Pow(-2, 0.5f)));
}

TEST_CASE("rounding is half to even, and values that no integer can hold become the smallest") {
    // 2147483520 is 2^31 - 128, the largest float that fits an int32_t; the next float is 2^31
    // itself.
    struct {
        float x;
        int32_t round, floor, ceil, cut;
    } cases[] = {{0.5f, 0, 0, 1, 0},
                 {1.5f, 2, 1, 2, 1},
                 {2.5f, 2, 2, 3, 2},
                 {-0.5f, 0, -1, 0, 0},
                 {-1.5f, -2, -2, -1, -1},
                 {2147483520, 2147483520, 2147483520, 2147483520, 2147483520},
                 {2147483648.0f, INT32_MIN, INT32_MIN, INT32_MIN, INT32_MIN},
                 {NAN, INT32_MIN, INT32_MIN, INT32_MIN, INT32_MIN},
                 {-INFINITY, INT32_MIN, INT32_MIN, INT32_MIN, INT32_MIN}};
    for (auto [x, round, floor, ceil, cut] : cases) {
        CAPTURE(x);
        CHECK(RoundToInt(x) == round);
        CHECK(FloorToInt(x) == floor);
        CHECK(CeilToInt(x) == ceil);
        CHECK(ToInt(x) == cut);
    }
}

TEST_CASE("angles take the shorter way round") {
    CHECK(DeltaAngle(350, 10) == 20);
    CHECK(DeltaAngle(10, 350) == -20);
    // The result isn't wrapped back below 360: the way round is +20, of which 15 are allowed, so
    // 350 becomes 365.
    CHECK(MoveTowardsAngle(350, 10, 15) == 365);
    CHECK(LerpAngle(350, 10, 0.5f) == 360);
    CHECK(Repeat(-1, 3) == 2);
    // Repeat(4, 6) is 4, one past the turning point at 3, so the way back has reached 2.
    CHECK(PingPong(4, 3) == 2);
    CHECK(Approximately(1, 1.0000005f));
    CHECK(!Approximately(1, 1.00001f));
    // The tolerance shrinks with the numbers: here it is about 1e-36, far less than the
    // difference.
    CHECK(!Approximately(0, 1e-30f));
}

TEST_CASE("damping reaches its target, never passes it, respects its speed limit and rests during a pause") {
    for (float step : {0.001f, 0.02f, 0.5f}) {
        // The starting speed would carry the value past 10, and a step of 0.5 is longer than the
        // smoothing time.
        float value = 0, velocity = 50;
        for (float time = 0; time < 5; time += step) {
            value = SmoothDamp(value, 10, velocity, 0.3f, step);
            CHECK(value <= 10);
        }
        CHECK(value == doctest::Approx(10));
    }
    float value = 0, velocity = 0;
    for (int i = 0; i < 50; ++i) {
        float next = SmoothDamp(value, 1000, velocity, 0.1f, 0.02f, 5);
        // At speed 5 a step of 0.02 covers 0.1 at most; the extra 0.001 allows for rounding.
        CHECK(next - value <= 5.001f * 0.02f);
        value = next;
    }
    float kept = velocity;
    CHECK(SmoothDamp(value, 1000, velocity, 0.1f, 0) == value);
    CHECK(velocity == kept);
}
