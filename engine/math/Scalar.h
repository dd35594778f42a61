// Arithmetic on single floats that gives the same bits on every machine and build. World code uses these
// instead of the C library's functions, whose results differ between processors.
#pragma once

#include <cstdint>

constexpr float Pi = 3.14159265358979f;
constexpr float DegToRad = Pi / 180.0f;
constexpr float RadToDeg = 180.0f / Pi;

// Angles in radians.
float Sin(float x);
float Cos(float x);
float Tan(float x);
float Asin(float x); // the argument is clamped to -1..1
float Acos(float x); // the argument is clamped to -1..1
float Atan(float x);
float Atan2(float y, float x);
float Exp(float x);
float Log(float x); // natural
float Pow(float x, float y);
inline float Sqrt(float x) { return x < 0 ? 0 : __builtin_sqrtf(x); }

constexpr float Clamp(float x, float low, float high) { return x < low ? low : x > high ? high : x; }
constexpr int Clamp(int x, int low, int high) { return x < low ? low : x > high ? high : x; }
constexpr float Clamp01(float x) { return Clamp(x, 0.0f, 1.0f); }
constexpr float Abs(float x) { return x < 0 ? -x : x; }
constexpr float Min(float a, float b) { return b < a ? b : a; }
constexpr float Max(float a, float b) { return a < b ? b : a; }
constexpr float Sign(float x) { return x >= 0 ? 1.0f : -1.0f; }

constexpr float Lerp(float a, float b, float t) { return a + (b - a) * Clamp01(t); }
constexpr float LerpUnclamped(float a, float b, float t) { return a + (b - a) * t; }
float InverseLerp(float a, float b, float value); // 0 if a equals b
float SmoothStep(float a, float b, float t);
float MoveTowards(float from, float to, float maxStep);
float Repeat(float x, float length);   // wraps into 0..length
float PingPong(float x, float length); // up and down between 0 and length

// Angles in degrees, along the shorter way round.
float DeltaAngle(float from, float to);
float LerpAngle(float a, float b, float t);
float MoveTowardsAngle(float from, float to, float maxStep);

// Rounds half to even. Non-finite and too large values become -2147483648.
inline int32_t ToInt(float x) { // toward zero
    return x >= -2147483648.0f && x < 2147483648.0f ? int32_t(x) : INT32_MIN;
}
inline float Round(float x) { return __builtin_nearbyintf(x); }
inline int32_t RoundToInt(float x) { return ToInt(__builtin_nearbyintf(x)); }
inline int32_t FloorToInt(float x) { return ToInt(__builtin_floorf(x)); }
inline int32_t CeilToInt(float x) { return ToInt(__builtin_ceilf(x)); }

// |a - b| below one millionth of the larger magnitude, or next to nothing.
bool Approximately(float a, float b);

// The share of the remaining distance to cover in this time, so that the motion is the same at any frame
// rate.
inline float Approach(float rate, float deltaTime) { return Clamp01(1 - Exp(-rate * deltaTime)); }

// Critically damped follower: the caller keeps `velocity`. Never overshoots the target.
float SmoothDamp(float current, float target, float& velocity, float smoothTime, float deltaTime,
                 float maxSpeed = 1e30f);
float SmoothDampAngle(float current, float target, float& velocity, float smoothTime, float deltaTime,
                      float maxSpeed = 1e30f);
