/*
 * Builds rotations from angles, axes and directions, reads angles back, and moves from one
 * rotation to another. A quaternion and its negative are the same rotation, so the blends flip a
 * weight when the dot product is negative, and angles are measured with the absolute w. The
 * formulas expect unit length, which Normalized restores after each blend.
 */
#include "engine/math/Quaternion.h"

namespace {

// The rotation that takes the axes x, y, z to these three, which are at right angles.
Quaternion FromAxes(Vector3 right, Vector3 up, Vector3 forward) {
    // The largest of the four components gives the others without loss.
    float w = 1 + right.x + up.y + forward.z, x = 1 + right.x - up.y - forward.z;
    // Each sum is four times the square of its component: without a turn w is 4 and the others are
    // 0. They add up to 4, so the largest is at least 1.
    float y = 1 - right.x + up.y - forward.z, z = 1 - right.x - up.y + forward.z;
    Quaternion q;
    if (w >= x && w >= y && w >= z) {
        q = {up.z - forward.y, forward.x - right.z, right.y - up.x, w};
    } else if (x >= y && x >= z) {
        q = {x, right.y + up.x, forward.x + right.z, up.z - forward.y};
    } else if (y >= z) {
        q = {right.y + up.x, y, up.z + forward.y, forward.x - right.z};
    } else {
        q = {forward.x + right.z, up.z + forward.y, z, right.y - up.x};
    }
    // Whichever branch ran, all four entries carry the same factor, four times the largest
    // component, which this removes.
    return q.Normalized();
}

Quaternion Blend(Quaternion a, float weightA, Quaternion b, float weightB) {
    return Quaternion(a.x * weightA + b.x * weightB, a.y * weightA + b.y * weightB,
                      a.z * weightA + b.z * weightB, a.w * weightA + b.w * weightB)
        .Normalized();
}

float HalfAngle(Quaternion a, Quaternion b) {
    Quaternion between = a.Inverse() * b;
    // From 0 to a quarter turn, as the absolute w picks the shorter way. The arc tangent stays
    // precise for tiny angles, where an arc cosine of w would not.
    return Atan2(Vector3(between.x, between.y, between.z).Length(), Abs(between.w));
}

float PositiveDegrees(float radians) {
    float degrees = radians * RadToDeg;
    if (degrees < 0) degrees += 360;
    // Adding 360 to a tiny negative such as -1e-6 rounds to 360 itself, which has to become 0 to
    // stay in range.
    return degrees < 360 ? degrees + 0.0f : 0; // no -0
}
}

Quaternion Quaternion::Euler(float x, float y, float z) {
    float half = DegToRad / 2;
    Quaternion yaw(0, Sin(y * half), 0, Cos(y * half));
    Quaternion pitch(Sin(x * half), 0, 0, Cos(x * half));
    Quaternion roll(0, 0, Sin(z * half), Cos(z * half));
    return yaw * pitch * roll;
}

Quaternion Quaternion::AngleAxis(float degrees, Vector3 axis) {
    axis = axis.Normalized();
    if (axis == Vector3::Zero()) return {};
    float half = degrees * DegToRad / 2, sine = Sin(half);
    return {axis.x * sine, axis.y * sine, axis.z * sine, Cos(half)};
}

Quaternion Quaternion::FromToRotation(Vector3 from, Vector3 to) {
    from = from.Normalized(), to = to.Normalized();
    if (from == Vector3::Zero() || to == Vector3::Zero()) return {};
    float cosine = Dot(from, to);
    // Near opposite directions both the cross product and 1 + cosine shrink to nothing and leave
    // no usable axis.
    if (cosine < -0.999999f) { // half a turn about any perpendicular axis
        // Crossing with whichever axis is not close to `from` keeps the result well away from
        // zero.
        Vector3 axis = Cross(from, Abs(from.x) < 0.7f ? Vector3::Right() : Vector3::Up());
        return AngleAxis(180, axis);
    }
    Vector3 axis = Cross(from, to);
    // Adding 1 to the cosine halves the angle: at 90 degrees the axis has length 1 and w is 1,
    // which normalizes to the sine and cosine of 45 degrees.
    return Quaternion(axis.x, axis.y, axis.z, 1 + cosine).Normalized();
}

Quaternion Quaternion::LookRotation(Vector3 forward, Vector3 up) {
    forward = forward.Normalized();
    if (forward == Vector3::Zero()) return {};
    Vector3 right = Cross(up, forward).Normalized();
    // With `up` along `forward`, or zero, there is no right side to derive, so the shortest turn
    // from +z decides the roll.
    if (right == Vector3::Zero()) return FromToRotation(Vector3::Forward(), forward);
    return FromAxes(right, Cross(forward, right), forward);
}

Quaternion Quaternion::Normalized() const {
    float length = Sqrt(Dot(*this, *this));
    // Written as a negation so that NaN is caught too.
    if (!(length > 0) || !IsFinite(length)) return {};
    if (Abs(length - 1) < 5e-7f) return *this; // close enough, and a stored rotation reads back the same
    return {x / length, y / length, z / length, w / length};
}

Vector3 Quaternion::EulerAngles() const {
    Quaternion q = Normalized();
    Vector3 right = q.Right(), forward = q.Forward();
    // Never negative, so pitch stays within 90 degrees of level: a pitch of 100 reads back as 80,
    // with yaw and roll both 180.
    float level = Sqrt(forward.x * forward.x + forward.z * forward.z);
    float pitch = Atan2(-forward.y, level);
    // Looking straight up or down, yaw and roll turn about the same axis: it all counts as yaw.
    if (level < 1e-6f) return {PositiveDegrees(pitch), PositiveDegrees(Atan2(-right.z, right.x)), 0};
    return {PositiveDegrees(pitch), PositiveDegrees(Atan2(forward.x, forward.z)),
            PositiveDegrees(Atan2(right.y, q.Up().y))};
}

void Quaternion::ToAngleAxis(float& degrees, Vector3& axis) const {
    Vector3 v(x, y, z);
    float sine = v.Length();
    // The sine is not negative, so this gives 0..360, and more than 180 where w is negative.
    degrees = 2 * Atan2(sine, w) * RadToDeg;
    axis = sine > 1e-6f ? v / sine : Vector3::Right();
}

float Angle(Quaternion a, Quaternion b) { return 2 * HalfAngle(a, b) * RadToDeg; }

Quaternion Lerp(Quaternion a, Quaternion b, float t) {
    t = Clamp01(t);
    return Blend(a, 1 - t, b, Dot(a, b) < 0 ? -t : t);
}

Quaternion Slerp(Quaternion a, Quaternion b, float t) { return SlerpUnclamped(a, b, Clamp01(t)); }

Quaternion SlerpUnclamped(Quaternion a, Quaternion b, float t) {
    float shorter = Dot(a, b) < 0 ? -1.0f : 1.0f, angle = HalfAngle(a, b), sine = Sin(angle);
    // For nearly equal rotations the division by the sine would blow up rounding errors, and a
    // straight blend is as good.
    if (sine < 1e-4f) return Blend(a, 1 - t, b, shorter * t);
    return Blend(a, Sin((1 - t) * angle) / sine, b, shorter * Sin(t * angle) / sine);
}

Quaternion RotateTowards(Quaternion from, Quaternion to, float maxDegrees) {
    float angle = Angle(from, to);
    // The test for 0 prevents a division by zero when maxDegrees is negative.
    return angle <= maxDegrees || angle == 0 ? to : SlerpUnclamped(from, to, maxDegrees / angle);
}

bool IsFinite(Quaternion q) { return IsFinite(Vector4(q.x, q.y, q.z, q.w)); }
