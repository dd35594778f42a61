// Rotations. `a * b` applies b first. Euler angles are degrees and mean yaw (y), then pitch (x), then roll
// (z), each around the turned axes: positive yaw turns forward to the right, positive pitch looks down.
#pragma once

#include "engine/math/Vector.h"

struct Quaternion {
    float x = 0, y = 0, z = 0, w = 1;

    constexpr Quaternion() = default;
    constexpr Quaternion(float x, float y, float z, float w) : x(x), y(y), z(z), w(w) {}

    static constexpr Quaternion Identity() { return {}; }
    static Quaternion Euler(float x, float y, float z);
    static Quaternion Euler(Vector3 degrees) { return Euler(degrees.x, degrees.y, degrees.z); }
    static Quaternion AngleAxis(float degrees, Vector3 axis);
    static Quaternion FromToRotation(Vector3 from, Vector3 to);
    static Quaternion LookRotation(Vector3 forward, Vector3 up = Vector3::Up());

    constexpr Quaternion operator*(Quaternion b) const {
        return {w * b.x + x * b.w + y * b.z - z * b.y, w * b.y + y * b.w + z * b.x - x * b.z,
                w * b.z + z * b.w + x * b.y - y * b.x, w * b.w - x * b.x - y * b.y - z * b.z};
    }
    constexpr Vector3 operator*(Vector3 v) const {
        Vector3 q{x, y, z};
        Vector3 t = Cross(q, v) * 2.0f;
        return v + t * w + Cross(q, t);
    }
    constexpr bool operator==(const Quaternion&) const = default;

    constexpr Quaternion Inverse() const { return {-x, -y, -z, w}; } // of a unit rotation
    Quaternion Normalized() const;                                   // identity if the length is zero
    Vector3 EulerAngles() const;                                     // degrees, each 0..360
    void ToAngleAxis(float& degrees, Vector3& axis) const;

    constexpr Vector3 Right() const { return *this * Vector3{1, 0, 0}; }
    constexpr Vector3 Up() const { return *this * Vector3{0, 1, 0}; }
    constexpr Vector3 Forward() const { return *this * Vector3{0, 0, 1}; }
};

constexpr float Dot(Quaternion a, Quaternion b) { return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w; }
float Angle(Quaternion a, Quaternion b); // degrees
Quaternion Lerp(Quaternion a, Quaternion b, float t);
Quaternion Slerp(Quaternion a, Quaternion b, float t);
Quaternion SlerpUnclamped(Quaternion a, Quaternion b, float t);
Quaternion RotateTowards(Quaternion from, Quaternion to, float maxDegrees);
bool IsFinite(Quaternion q);
