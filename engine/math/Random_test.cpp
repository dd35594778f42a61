/*
 * Checks the generator against a fixed sequence and for an even spread, and samples the noise for
 * range, smoothness and repetition. Fixed seeds make each run draw the same numbers, so the
 * statistical limits cannot fail by chance from one run to the next.
 */
#include "engine/math/Random.h"

#include "engine/math/Noise.h"

#include <doctest/doctest.h>

TEST_CASE("a seed gives the same numbers in every build") {
    Random random(1234567);
    // Each draw moves the state on, so the expected values hold only in this order of calls.
    CHECK(random.Bits() == 1503580183);
    CHECK(random.Bits() == 745795716);
    CHECK(random.Int(0, 1000) == 532);
    std::string cards = "abcdefgh";
    Shuffle(cards, random);
    CHECK(cards == "aedhfcgb");
}

TEST_CASE("ranges include their ends, even the widest") {
    Random random(1);
    int seen[3] = {};
    for (int i = 0; i < 3000; ++i) ++seen[random.Int(-1, 2) + 1];
    // Three values are possible, -1, 0 and 1, so each is due about 1000 times; adding 1 makes them
    // indices.
    for (int count : seen) CHECK(Abs(count - 1000) < 150);

    bool low = false, high = false;
    for (int i = 0; i < 100; ++i) {
        // The width of this range does not fit into 32 signed bits.
        int wide = random.Int(INT32_MIN, INT32_MAX);
        (wide < 0 ? low : high) = true;
        float narrow = random.Float(0.3f, 0.3f);
        CHECK(narrow == 0.3f);
        CHECK(random.Next() < 1);
    }
    CHECK((low && high));
    CHECK(random.Int(5, 5) == 5);
}

TEST_CASE("points fill circles and spheres evenly") {
    Random random(7);
    int innerCircle = 0, innerSphere = 0, top = 0;
    Vector3 sum;
    for (int i = 0; i < 10000; ++i) {
        CHECK(Abs(random.OnSphere().Length() - 1) < 1e-5f);
        CHECK(Abs(random.OnCircle().Length() - 1) < 1e-5f);
        // Half the radius holds a quarter of the area, 2500 of 10000, but an eighth of the volume,
        // 1250.
        innerCircle += random.InCircle().Length() < 0.5f;
        Vector3 point = random.InSphere();
        innerSphere += point.Length() < 0.5f;
        // The cap above 0.5 is a quarter of the height and so of the surface. It is measured along
        // y because OnSphere draws z directly.
        top += random.OnSphere().y > 0.5f;
        sum += point;
    }
    CHECK(Abs(innerCircle - 2500) < 200);
    CHECK(Abs(innerSphere - 1250) < 150);
    CHECK(Abs(top - 2500) < 200);
    CHECK(sum.Length() / 10000 < 0.02f);
}

TEST_CASE("noise is smooth, fills about 0..1 and does not repeat") {
    float lowest = 1, highest = 0, steepest = 0, sum = 0;
    for (int i = 0; i < 100000; ++i) {
        // x runs from -500 to 500, so cells on the negative side are covered too.
        float x = float(i) * 0.01f - 500, y = float(i % 977) * 0.37f;
        float value = GradientNoise(x, y);
        lowest = Min(lowest, value), highest = Max(highest, value), sum += value;
        steepest = Max(steepest, Abs(GradientNoise(x + 0.01f, y) - value));
    }
    CHECK(lowest >= 0);
    CHECK(lowest < 0.1f);
    CHECK(highest <= 1);
    CHECK(highest > 0.9f);
    // Over a step of 0.01 this allows a slope of up to 3.
    CHECK(steepest < 0.03f);
    CHECK(sum / 100000 == doctest::Approx(0.5f).epsilon(0.02));
    // A pattern that repeats every 256 units would give equal values here.
    CHECK(GradientNoise(0.5f, 0.5f) != GradientNoise(256.5f, 0.5f));
}
