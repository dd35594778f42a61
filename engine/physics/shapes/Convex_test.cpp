/*
 * Checks Separate, Overlap and Sweep against one another on random pairs of bodies, with no stored
 * results to compare to. The generator starts from a fixed seed, so a failing round comes back on
 * the next run. The first test walks along a sweep's path and measures the gap on the way and at
 * the end; the second pushes overlapping bodies apart along the normal from Separate. Both count
 * their useful rounds, so that neither can pass by skipping nearly all of them.
 */
#include "engine/physics/shapes/Convex.h"

#include "engine/math/Random.h"

#include <doctest/doctest.h>

#include <array>
#include <fmt/format.h>

namespace {

Vector3 Point(Random& random, float size) { return random.InSphere() * size; }
Quaternion Turn(Random& random) {
    return Quaternion::Euler(random.Float(0, 360), random.Float(0, 360), random.Float(0, 360));
}

// Triangles and hulls point into the caller's array, so it has to outlive the body, and two bodies
// need an array each.
Convex Any(Random& random, int kind, std::array<Vector3, 12>& points) {
    float radius = random.Float(0.05f, 0.5f);
    switch (kind) {
    case 0: return Convex::Sphere(Point(random, 2.5f), radius);
    case 1: return Convex::Capsule(Point(random, 2.5f), Point(random, 1), radius);
    case 2:
        return Convex::Box(Point(random, 2.5f), Turn(random),
                           {random.Float(0.01f, 1), random.Float(0.01f, 1), random.Float(0.01f, 1)});
    case 3:
        for (int i = 0; i < 3; ++i) points[size_t(i)] = Point(random, 2.5f);
        return Convex::Triangle(points.data());
    default:
        for (Vector3& point : points) point = Point(random, 1);
        return Convex::Hull(Point(random, 2.5f), Turn(random),
                            {random.Float(0.5f, 1), random.Float(0.5f, 1), 1}, points.data(),
                            int(points.size()));
    }
}
}

TEST_CASE("a sweep ends where the two just touch, and finds every touch") {
    Random random(1);
    int hits = 0;
    for (int round = 0; round < 20000; ++round) {
        std::array<Vector3, 12> pointsA, pointsB;
        // Sweep needs a round body, so a is a sphere or a capsule while b goes through all five
        // kinds: round 7 gives kinds 1 and 3.
        int kindA = round % 2, kindB = round / 2 % 5;
        Convex a = Any(random, kindA, pointsA), b = Any(random, kindB, pointsB);
        Vector3 direction = random.OnSphere();
        if (Overlap(a, b)) continue;
        INFO(fmt::format("round {}, kinds {} and {}", round, kindA, kindB));

        Touch touch;
        bool found = Sweep(a, direction, 5, b, touch);
        float free = found ? touch.distance : 5;
        Convex moved = a;
        for (int i = 0; i < 20; ++i) {
            // The steps stop at 19/20 of the way; the end itself is measured below, with a wider
            // tolerance.
            moved.origin = a.origin + direction * (free * float(i) / 20);
            if (Separate(moved, b).distance < -1e-4f) FAIL("passed a touch");
        }
        if (!found) continue;
        ++hits;
        moved.origin = a.origin + direction * free;
        Separation end = Separate(moved, b);
        if (Abs(end.distance) > 1e-3f || Dot(end.normal, touch.normal) < 0.99f ||
            Distance(end.pointB, touch.point) > 0.02f)
            FAIL(fmt::format("they end {} apart", end.distance));
    }
    CHECK(hits > 1000);
}

TEST_CASE("the way out of an overlap ends it, and the axes offer no shorter way") {
    Random random(1);
    int overlaps = 0;
    for (int round = 0; round < 20000; ++round) {
        std::array<Vector3, 12> pointsA, pointsB;
        int kindA = round % 5, kindB = round / 5 % 5;
        if (kindA == 3 || kindB == 3) continue; // triangles have no inside
        Convex a = Any(random, kindA, pointsA), b = Any(random, kindB, pointsB);
        Separation way = Separate(a, b);
        if (way.distance >= 0) continue;
        INFO(fmt::format("round {}, kinds {} and {}, {} deep", round, kindA, kindB, -way.distance));
        ++overlaps;
        Convex out = a;
        // The distance is negative here: 0.3 deep moves the body by 0.31, which should leave a gap
        // of 0.01.
        out.origin += way.normal * (0.01f - way.distance);
        if (Separate(out, b).distance < -0.002f) FAIL("it does not lead out");
        for (Vector3 axis : {Vector3{1, 0, 0}, Vector3{-1, 0, 0}, Vector3{0, 1, 0}, Vector3{0, -1, 0},
                             Vector3{0, 0, 1}, Vector3{0, 0, -1}}) {
            // Moves slightly less than the depth, so the bodies must still overlap: 0.5 deep gives
            // a step of 0.488.
            out.origin = a.origin + axis * (-way.distance * 0.98f - 0.002f);
            if (way.distance < -0.01f && !Overlap(out, b)) FAIL("there is a shorter way");
        }
    }
    CHECK(overlaps > 500);
}
