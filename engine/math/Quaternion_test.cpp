/*
 * Checks rotations, vector turns and matrices by applying them to known directions and points.
 * Where two rotations are compared, it is mostly by the angle between them, so that a quaternion
 * and its negative count as equal.
 */
#include "engine/math/Matrix.h"

#include <doctest/doctest.h>

namespace {

bool Near(Vector3 a, Vector3 b, float tolerance = 1e-5f) { return Distance(a, b) < tolerance; }
const Vector3 Right = Vector3::Right(), Up = Vector3::Up(), Forward = Vector3::Forward();
}

TEST_CASE("quarter turns go where the axes say") {
    CHECK(Near(Quaternion::Euler(0, 90, 0) * Forward, Right)); // yaw turns right
    CHECK(Near(Quaternion::Euler(90, 0, 0) * Forward, -Up));   // pitch looks down
    CHECK(Near(Quaternion::Euler(0, 0, 90) * Right, Up));
    // LookRotation relies on this order of factors to get the right side from up and forward.
    CHECK(Cross(Up, Forward) == Right);
    Quaternion all = Quaternion::Euler(30, 40, 50);
    // The rightmost factor acts first: roll, then pitch, then yaw about axes that have not turned,
    // which equals yaw, pitch, roll about the turned ones.
    Quaternion steps =
        Quaternion::AngleAxis(40, Up) * Quaternion::AngleAxis(30, Right) * Quaternion::AngleAxis(50, Forward);
    CHECK(Angle(all, steps) < 1e-4f);
}

TEST_CASE("Euler angles read back the same, even straight up and down") {
    struct {
        // Looking straight down, yaw and roll merge: 30 and 20 read back as a yaw of 30 - 20 = 10.
        // A pitch of 100 comes back as 80 from the other side.
        Vector3 in, out;
    } cases[] = {
        {{0, 0, 0}, {0, 0, 0}},        {{10, 20, 30}, {10, 20, 30}}, {{-10, -20, -30}, {350, 340, 330}},
        {{90, 30, 0}, {90, 30, 0}},    {{-90, 30, 0}, {270, 30, 0}}, {{90, 30, 20}, {90, 10, 0}},
        {{100, 0, 0}, {80, 180, 180}}, {{0, 180, 0}, {0, 180, 0}},   {{89.9f, 50, 0}, {89.9f, 50, 0}}};
    for (auto [in, out] : cases) {
        Vector3 read = Quaternion::Euler(in).EulerAngles();
        CAPTURE(in.x);
        CAPTURE(read.x);
        CAPTURE(read.y);
        CAPTURE(read.z);
        // A rounding error below 0 reads back as almost 360, so a plain difference from 0 would
        // fail.
        for (int i = 0; i < 3; ++i) CHECK(Abs(DeltaAngle(read[i], out[i])) < 0.01f);
    }
    for (int i = 0; i < 500; ++i) { // every direction
        // 7, 13 and 29 share no factor with 360, so each angle passes through all whole degrees
        // within 360 rounds.
        Quaternion q = Quaternion::Euler(float(i * 7 % 360), float(i * 13 % 360), float(i * 29 % 360));
        // Compares the rotations and not the angles, since several sets of angles give the same
        // rotation.
        CHECK(Angle(Quaternion::Euler(q.EulerAngles()), q) < 0.001f);
    }
}

TEST_CASE("rotations between directions work for opposite and parallel ones") {
    // The pairs include equal and exactly opposite directions, slanted ones too, which take the
    // half turn branch.
    for (Vector3 from : {Right, Up, Forward, -Up, Vector3(1, 2, -3).Normalized()}) {
        for (Vector3 to : {Right, Up, Forward, -Forward, -Right, Vector3(-1, -2, 3).Normalized()}) {
            CHECK(Near(Quaternion::FromToRotation(from, to) * from, to));
        }
        // The factor 5 shows that length does not matter. Up and -Up are parallel to the default
        // up and take the fallback.
        CHECK(Near(Quaternion::LookRotation(from * 5) * Forward, from));
        // This up is slanted so that it is parallel to none of the five directions.
        CHECK(Quaternion::LookRotation(from, Vector3(0.3f, 1, 0)).Up().y > -1e-5f);
    }
    CHECK(Quaternion::LookRotation({}) == Quaternion());
}

TEST_CASE("interpolation turns evenly the short way, and overshoots only when asked") {
    Quaternion a = Quaternion::Euler(0, 10, 0), b = Quaternion::Euler(0, 50, 0);
    // Its dot product with `a` is negative, so it tests the flip to the shorter way.
    Quaternion other(-b.x, -b.y, -b.z, -b.w); // the same rotation
    for (Quaternion to : {b, other}) {
        // The two are 40 degrees apart: a quarter of the way from 10 is 20, and twice the way,
        // unclamped, is 90.
        CHECK(Angle(Slerp(a, to, 0.25f), Quaternion::Euler(0, 20, 0)) < 0.001f);
        CHECK(Angle(Slerp(a, to, 2), b) < 0.001f);
        CHECK(Angle(SlerpUnclamped(a, to, 2), Quaternion::Euler(0, 90, 0)) < 0.001f);
        CHECK(Angle(RotateTowards(a, to, 10), Quaternion::Euler(0, 20, 0)) < 0.001f);
        // 41 covers the whole 40 degrees, so the target comes back exactly, with its sign.
        CHECK(RotateTowards(a, to, 41) == to);
    }
    // The length is interpolated along with the direction: halfway from 1 to 3 is 2.
    CHECK(Near(Slerp(Forward, Right * 3, 0.5f), Vector3(1, 0, 1).Normalized() * 2));
    CHECK(Slerp(Up, -Up, 0.5f).Length() == doctest::Approx(1));
    // For vectors the limit is in radians, for rotations in degrees.
    CHECK(Near(RotateTowards(Forward, Right, Pi / 4, 0), Vector3(1, 0, 1).Normalized()));
    CHECK(SignedAngle(Forward, Right, Up) == doctest::Approx(90));
    CHECK(Vector3(1e-5f, 0, 0).Normalized() == Vector3());
}

TEST_CASE("matrices place, invert and project") {
    Matrix4 pose = Matrix4::Pose({1, 2, 3}, Quaternion::Euler(0, 90, 0), {2, 2, 0.01f});
    // Scaling gives (2, 2, 0), the yaw turns that to (0, 2, -2), and the position adds (1, 2, 3).
    CHECK(Near(pose.Point({1, 1, 0}), {1, 4, 1}));
    CHECK(Near(pose.Direction({1, 1, 0}), {0, 2, -2}));
    CHECK(Near(pose.Inverse().Point(pose.Point({4, 5, 6})), {4, 5, 6}));
    CHECK(Near((pose * pose.Inverse()).Point({4, 5, 6}), {4, 5, 6}));
    CHECK(Matrix4::Pose({}, {}, {1, 0, 1}).Inverse().Point({1, 1, 1}) == Vector3());

    Matrix4 camera = Matrix4::Perspective(90, 2, 0.5f, 100);
    // At 90 degrees the near plane at 0.5 reaches 0.5 up, and with aspect 2 twice that to the
    // side.
    Vector4 corner = camera * Vector4(0.5f * 2, 0.5f, 0.5f, 1), far = camera * Vector4(0, 0, 100, 1);
    CHECK(Near(corner.Xyz() * (1 / corner.w), {1, 1, -1}));
    CHECK(far.z / far.w == doctest::Approx(1));
    CHECK(Near(Matrix4::Orthographic(-2, 2, -1, 1, 0, 10).Point({2, -1, 10}), {1, -1, 1}));
}
