// Vectors of floats and integers. x is right, y up, z forward; positive turns are clockwise seen along the
// axis (left-handed), so right = up x forward.
#pragma once

#include "engine/math/Scalar.h"

#include <cstddef>
#include <functional>

// Arithmetic works component by component and checks nothing. Equality is exact, so results of
// calculations are better compared by distance.
struct Vector2 {
    float x = 0, y = 0;

    constexpr Vector2() = default;
    constexpr Vector2(float x, float y) : x(x), y(y) {}

    constexpr Vector2 operator+(Vector2 b) const { return {x + b.x, y + b.y}; }
    constexpr Vector2 operator-(Vector2 b) const { return {x - b.x, y - b.y}; }
    constexpr Vector2 operator*(Vector2 b) const { return {x * b.x, y * b.y}; }
    constexpr Vector2 operator*(float s) const { return {x * s, y * s}; }
    // Dividing by zero gives infinities or NaN, which is why Normalized looks at the length first.
    constexpr Vector2 operator/(float s) const { return {x / s, y / s}; }
    constexpr Vector2 operator-() const { return {-x, -y}; }
    constexpr Vector2& operator+=(Vector2 b) { return *this = *this + b; }
    constexpr Vector2& operator-=(Vector2 b) { return *this = *this - b; }
    constexpr Vector2& operator*=(float s) { return *this = *this * s; }
    constexpr bool operator==(const Vector2&) const = default;

    // Saves the root when lengths are only compared, but the limit must be squared as well: for a
    // limit of 5, compare with 25.
    constexpr float SqrLength() const { return x * x + y * y; }
    float Length() const { return Sqrt(SqrLength()); }
    Vector2 Normalized() const; // zero for lengths up to 1e-5
};

struct Vector3 {
    float x = 0, y = 0, z = 0;

    constexpr Vector3() = default;
    constexpr Vector3(float x, float y, float z) : x(x), y(y), z(z) {}

    constexpr Vector3 operator+(Vector3 b) const { return {x + b.x, y + b.y, z + b.z}; }
    constexpr Vector3 operator-(Vector3 b) const { return {x - b.x, y - b.y, z - b.z}; }
    // Scales each axis by its own factor; for the products of geometry see Dot and Cross.
    constexpr Vector3 operator*(Vector3 b) const { return {x * b.x, y * b.y, z * b.z}; }
    constexpr Vector3 operator*(float s) const { return {x * s, y * s, z * s}; }
    constexpr Vector3 operator/(float s) const { return {x / s, y / s, z / s}; }
    constexpr Vector3 operator-() const { return {-x, -y, -z}; }
    constexpr Vector3& operator+=(Vector3 b) { return *this = *this + b; }
    constexpr Vector3& operator-=(Vector3 b) { return *this = *this - b; }
    constexpr Vector3& operator*=(float s) { return *this = *this * s; }
    constexpr Vector3& operator/=(float s) { return *this = *this / s; }
    constexpr bool operator==(const Vector3&) const = default;
    // Axes are 0, 1 and 2, but there is no check: every index other than 0 and 1 gives z.
    constexpr float operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }
    // Refers to the component itself, so v[1] = 5 sets y.
    constexpr float& operator[](int axis) { return axis == 0 ? x : axis == 1 ? y : z; }

    constexpr float SqrLength() const { return x * x + y * y + z * z; }
    float Length() const { return Sqrt(SqrLength()); }
    Vector3 Normalized() const; // zero for lengths up to 1e-5
    // Drops the height without restoring the length: (3, 4, 0) becomes (3, 0, 0). Normalize the
    // result if a direction is needed.
    constexpr Vector3 Flat() const { return {x, 0, z}; }

    static constexpr Vector3 Zero() { return {}; }
    static constexpr Vector3 One() { return {1, 1, 1}; }
    static constexpr Vector3 Right() { return {1, 0, 0}; }
    static constexpr Vector3 Up() { return {0, 1, 0}; }
    static constexpr Vector3 Forward() { return {0, 0, 1}; }
};

struct Vector4 {
    float x = 0, y = 0, z = 0, w = 0;

    constexpr Vector4() = default;
    constexpr Vector4(float x, float y, float z, float w) : x(x), y(y), z(z), w(w) {}
    // With w = 1 for a point, Dot with a plane's normal and distance as another Vector4 gives the
    // point's height above that plane.
    constexpr Vector4(Vector3 v, float w) : x(v.x), y(v.y), z(v.z), w(w) {}

    constexpr Vector4 operator+(Vector4 b) const { return {x + b.x, y + b.y, z + b.z, w + b.w}; }
    constexpr Vector4 operator-(Vector4 b) const { return {x - b.x, y - b.y, z - b.z, w - b.w}; }
    constexpr Vector4 operator*(float s) const { return {x * s, y * s, z * s, w * s}; }
    constexpr bool operator==(const Vector4&) const = default;
    constexpr Vector3 Xyz() const { return {x, y, z}; }
};

// Has no constructors, so braces fill it in order, as in {3, -2}. Equality compares every
// component, and the hash below uses every one too, which maps rely on: equal keys must have equal
// hashes.
struct Vector2Int {
    int x = 0, y = 0;
    constexpr Vector2Int operator+(Vector2Int b) const { return {x + b.x, y + b.y}; }
    constexpr Vector2Int operator-(Vector2Int b) const { return {x - b.x, y - b.y}; }
    constexpr bool operator==(const Vector2Int&) const = default;
};

struct Vector3Int {
    int x = 0, y = 0, z = 0;
    constexpr Vector3Int operator+(Vector3Int b) const { return {x + b.x, y + b.y, z + b.z}; }
    constexpr Vector3Int operator-(Vector3Int b) const { return {x - b.x, y - b.y, z - b.z}; }
    constexpr bool operator==(const Vector3Int&) const = default;
};

// Linear light; alpha 1 is opaque.
struct Color {
    // A default color is opaque white, which leaves another color unchanged when multiplied with
    // it.
    float r = 1, g = 1, b = 1, a = 1;

    constexpr Color() = default;
    constexpr Color(float r, float g, float b, float a = 1) : r(r), g(g), b(b), a(a) {}
    // Alpha is scaled too, so halving an opaque color also makes its alpha 0.5. No operator here
    // clamps, so components may go above 1.
    constexpr Color operator*(float s) const { return {r * s, g * s, b * s, a * s}; }
    constexpr Color operator*(Color c) const { return {r * c.r, g * c.g, b * c.b, a * c.a}; }
    constexpr Color operator+(Color c) const { return {r + c.r, g + c.g, b + c.b, a + c.a}; }
    constexpr bool operator==(const Color&) const = default;
};

// Lets the number stand on the left as well.
constexpr Vector2 operator*(float s, Vector2 v) { return v * s; }
constexpr Vector3 operator*(float s, Vector3 v) { return v * s; }

// For unit vectors this is the cosine of the angle between them: 1 for the same direction, 0 at
// right angles, -1 for opposite ones.
constexpr float Dot(Vector2 a, Vector2 b) { return a.x * b.x + a.y * b.y; }
constexpr float Dot(Vector3 a, Vector3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
constexpr float Dot(Vector4 a, Vector4 b) { return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w; }
// Cross(Up, Forward) is Right. Swapping the arguments flips the result, and parallel vectors give
// zero. The length is the area of the parallelogram that the two span.
constexpr Vector3 Cross(Vector3 a, Vector3 b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline float Distance(Vector2 a, Vector2 b) { return (a - b).Length(); }
inline float Distance(Vector3 a, Vector3 b) { return (a - b).Length(); }
// Works on each axis alone, so the result may be neither argument: the minimum of (1, 5, 0) and
// (3, 2, 0) is (1, 2, 0). This is how Bounds grows around points.
constexpr Vector3 Min(Vector3 a, Vector3 b) { return {Min(a.x, b.x), Min(a.y, b.y), Min(a.z, b.z)}; }
constexpr Vector3 Max(Vector3 a, Vector3 b) { return {Max(a.x, b.x), Max(a.y, b.y), Max(a.z, b.z)}; }

// Interpolation clamps t to 0..1; the unclamped forms overshoot.
constexpr Vector2 Lerp(Vector2 a, Vector2 b, float t) { return a + (b - a) * Clamp01(t); }
// At t = 0 this gives a, but at t = 1 rounding may miss b when the sizes differ widely: from 1e8
// to 1 a component ends at 0, as the difference rounds to -1e8.
constexpr Vector3 Lerp(Vector3 a, Vector3 b, float t) { return a + (b - a) * Clamp01(t); }
constexpr Vector3 LerpUnclamped(Vector3 a, Vector3 b, float t) { return a + (b - a) * t; }
constexpr Vector4 Lerp(Vector4 a, Vector4 b, float t) { return a + (b - a) * Clamp01(t); }
Color Lerp(Color a, Color b, float t);
Vector3 Slerp(Vector3 a, Vector3 b, float t);
Vector3 SlerpUnclamped(Vector3 a, Vector3 b, float t);

// Also 0 if either vector is next to zero, so 0 doesn't prove that the two are parallel.
float Angle(Vector3 a, Vector3 b);                         // degrees, 0..180
float SignedAngle(Vector3 from, Vector3 to, Vector3 axis); // degrees, -180..180
float SignedAngle(Vector2 from, Vector2 to);
Vector3 Project(Vector3 v, Vector3 onto);
Vector3 ProjectOnPlane(Vector3 v, Vector3 normal);
Vector3 Reflect(Vector3 v, Vector3 normal);
Vector3 ClampLength(Vector3 v, float maxLength);
Vector2 ClampLength(Vector2 v, float maxLength);
Vector2 MoveTowards(Vector2 from, Vector2 to, float maxStep);
Vector3 MoveTowards(Vector3 from, Vector3 to, float maxStep);
// The limit is in radians, while Angle and SignedAngle answer in degrees; multiply by DegToRad to
// combine them.
Vector3 RotateTowards(Vector3 from, Vector3 to, float maxRadians, float maxLengthChange);
// Pass the same `velocity` in each call for one moving value, and start it at zero for something
// at rest. The default cap overflows to infinity when ClampLength squares it, so it cuts nothing.
Vector3 SmoothDamp(Vector3 current, Vector3 target, Vector3& velocity, float smoothTime, float deltaTime,
                   float maxSpeed = 1e30f);

// False for NaN as well as for both infinities; a vector passes only if all its components do.
bool IsFinite(float x);
bool IsFinite(Vector2 v);
bool IsFinite(Vector3 v);
bool IsFinite(Vector4 v);

// Integer positions as keys of maps.
template <>
struct std::hash<Vector2Int> {
    // Multiplying x first makes the order count: a plain sum would give (1, 2) and (2, 1) the same
    // hash. Negative coordinates become huge unsigned numbers, whose overflow wraps by the rules
    // of the language.
    size_t operator()(Vector2Int v) const { return size_t(v.x) * 0x9E3779B97F4A7C15u + size_t(v.y); }
};
template <>
struct std::hash<Vector3Int> {
    size_t operator()(Vector3Int v) const {
        // Each further multiplication sets the next coordinate apart, so x is multiplied twice, y
        // once and z not at all.
        return (size_t(v.x) * 0x9E3779B97F4A7C15u + size_t(v.y)) * 0xBF58476D1CE4E5B9u + size_t(v.z);
    }
};
