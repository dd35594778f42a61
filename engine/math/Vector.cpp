/*
 * Does the vector work that needs roots, angles or limits. The functions that turn a vector split
 * it into a length and a unit direction, measure the angle with Radians and swing the direction
 * with Turned. Vectors too short to have a direction are moved in a straight line instead. Nothing
 * is kept between calls; SmoothDamp's only memory is the velocity that its caller holds.
 */
#include "engine/math/Vector.h"

#include <cmath>

namespace {

constexpr float Tiny = 1e-5f; // shorter vectors have no direction

// A unit vector perpendicular to the unit vector `v`.
Vector3 AnyPerpendicular(Vector3 v) {
    // The helper axis is never close to `v`: if |x| is 0.7 or more, |y| is at most about 0.714.
    // The cross product so has a length of at least about 0.7 and can be normalized.
    return Cross(v, Abs(v.x) < 0.7f ? Vector3::Right() : Vector3::Up()).Normalized();
}

// Turns the unit vector `from` by `radians` toward the unit vector `to`.
Vector3 Turned(Vector3 from, Vector3 to, float radians) {
    // Taking away the part of `to` along `from` leaves the part at right angles, so the sum below
    // stays a unit vector.
    Vector3 side = (to - from * Dot(from, to)).Normalized();
    if (side == Vector3::Zero()) side = AnyPerpendicular(from); // opposite directions: any way round will do
    return from * Cos(radians) + side * Sin(radians);
}

// The two arguments are the sine and cosine, both scaled by the lengths, which cancel out. Unlike
// an arc cosine, this stays precise near 0 and 180 degrees.
float Radians(Vector3 a, Vector3 b) { return Atan2(Cross(a, b).Length(), Dot(a, b)); }
}

Vector2 Vector2::Normalized() const {
    float length = Length();
    return length > Tiny ? *this / length : Vector2();
}

Vector3 Vector3::Normalized() const {
    float length = Length();
    return length > Tiny ? *this / length : Vector3();
}

Color Lerp(Color a, Color b, float t) {
    return {Lerp(a.r, b.r, t), Lerp(a.g, b.g, t), Lerp(a.b, b.b, t), Lerp(a.a, b.a, t)};
}

Vector3 Slerp(Vector3 a, Vector3 b, float t) { return SlerpUnclamped(a, b, Clamp01(t)); }

// Direction and length change evenly.
Vector3 SlerpUnclamped(Vector3 a, Vector3 b, float t) {
    float lengthA = a.Length(), lengthB = b.Length();
    if (lengthA <= Tiny || lengthB <= Tiny) return LerpUnclamped(a, b, t);
    Vector3 from = a / lengthA, to = b / lengthB;
    float angle = Radians(from, to);
    // Turned would find no side for so small an angle, take the directions for opposite and pick
    // any side.
    if (angle < Tiny) return LerpUnclamped(a, b, t);
    // Halfway from a right vector of length 1 to a forward one of length 3 lies a vector of length
    // 2 at 45 degrees.
    return Turned(from, to, angle * t) * LerpUnclamped(lengthA, lengthB, t);
}

float Angle(Vector3 a, Vector3 b) {
    if (a.SqrLength() * b.SqrLength() < 1e-30f) return 0;
    return Radians(a, b) * RadToDeg;
}

float SignedAngle(Vector3 from, Vector3 to, Vector3 axis) {
    // From forward to right about up is +90. Sign(0) is 1, so opposite vectors give +180.
    return Angle(from, to) * Sign(Dot(axis, Cross(from, to)));
}

float SignedAngle(Vector2 from, Vector2 to) {
    // Positive from x toward y: (1, 0) to (0, 1) gives +90.
    return Atan2(from.x * to.y - from.y * to.x, Dot(from, to)) * RadToDeg;
}

Vector3 Project(Vector3 v, Vector3 onto) {
    float square = onto.SqrLength();
    // Dividing by the squared length means that `onto` needn't be a unit vector. If it is next to
    // zero the result is zero, and ProjectOnPlane then returns `v` unchanged.
    return square > 1e-30f ? onto * (Dot(v, onto) / square) : Vector3();
}

Vector3 ProjectOnPlane(Vector3 v, Vector3 normal) { return v - Project(v, normal); }

// Needs a unit normal: (1, -1, 0) on an up normal becomes (1, 1, 0), but a normal of length 2
// would count four times.
Vector3 Reflect(Vector3 v, Vector3 normal) { return v - normal * (2 * Dot(v, normal)); }

Vector3 ClampLength(Vector3 v, float maxLength) {
    float square = v.SqrLength();
    return square > maxLength * maxLength ? v / Sqrt(square) * maxLength : v;
}

Vector2 ClampLength(Vector2 v, float maxLength) {
    float square = v.SqrLength();
    return square > maxLength * maxLength ? v / Sqrt(square) * maxLength : v;
}

Vector2 MoveTowards(Vector2 from, Vector2 to, float maxStep) {
    float distance = Distance(from, to);
    // The test for zero matters when maxStep is negative, which moves away from the target: equal
    // points would otherwise divide by zero.
    return distance <= maxStep || distance == 0 ? to : from + (to - from) / distance * maxStep;
}

Vector3 MoveTowards(Vector3 from, Vector3 to, float maxStep) {
    float distance = Distance(from, to);
    return distance <= maxStep || distance == 0 ? to : from + (to - from) / distance * maxStep;
}

Vector3 RotateTowards(Vector3 from, Vector3 to, float maxRadians, float maxLengthChange) {
    float lengthFrom = from.Length(), lengthTo = to.Length();
    if (lengthFrom <= Tiny || lengthTo <= Tiny) return MoveTowards(from, to, maxLengthChange);
    // Length and direction move separately, each within its own limit.
    float length = MoveTowards(lengthFrom, lengthTo, maxLengthChange);
    from = from / lengthFrom, to = to / lengthTo;
    return (Radians(from, to) <= maxRadians ? to : Turned(from, to, maxRadians)) * length;
}

Vector3 SmoothDamp(Vector3 current, Vector3 target, Vector3& velocity, float smoothTime, float deltaTime,
                   float maxSpeed) {
    // As for single floats, with the cap and the test for overshooting along the way to the target.
    if (deltaTime <= 0) return current;
    smoothTime = Max(0.0001f, smoothTime);
    float omega = 2 / smoothTime, x = omega * deltaTime;
    float decay = 1 / (1 + x + 0.48f * x * x + 0.235f * x * x * x);

    // Far from the target, pull and damping balance at a speed of omega * reach / 2, with reach =
    // maxSpeed * smoothTime; that is just maxSpeed.
    Vector3 change = ClampLength(current - target, maxSpeed * smoothTime);
    Vector3 step = (velocity + change * omega) * deltaTime;
    // `step` must be computed first, as it needs the velocity from before this update.
    velocity = (velocity - step * omega) * decay;
    Vector3 result = current - change + (change + step) * decay;
    // Positive only if the result lies beyond the target as seen from `current`.
    if (Dot(target - current, result - target) > 0) {
        velocity = {};
        return target;
    }
    return result;
}

bool IsFinite(float x) { return std::isfinite(x); }
bool IsFinite(Vector2 v) { return IsFinite(v.x) && IsFinite(v.y); }
bool IsFinite(Vector3 v) { return IsFinite(v.x) && IsFinite(v.y) && IsFinite(v.z); }
bool IsFinite(Vector4 v) { return IsFinite(v.Xyz()) && IsFinite(v.w); }
