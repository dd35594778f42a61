// The functions work in double, where + - * / and sqrt are exact on every machine, and round once at the end:
// good to about one unit in the last place of a float. Each reduces its argument to a small range, where a
// short power series is enough.
#include "engine/math/Scalar.h"

#include <bit>
#include <cmath>
#include <initializer_list>
#include <limits>

namespace {

constexpr double PiD = 3.14159265358979323846;
constexpr double Ln2 = 0.69314718055994530942;
constexpr double Infinity = std::numeric_limits<double>::infinity();
constexpr double NaN = std::numeric_limits<double>::quiet_NaN();

// Sine of |x| <= pi/4 and a little more.
double SinSeries(double x) {
    double s = x * x;
    return x +
           x * s *
               (-1.0 / 6 + s * (1.0 / 120 + s * (-1.0 / 5040 + s * (1.0 / 362880 + s * (-1.0 / 39916800)))));
}

double CosSeries(double x) {
    double s = x * x;
    return 1 + s * (-0.5 + s * (1.0 / 24 +
                                s * (-1.0 / 720 + s * (1.0 / 40320 + s * (-1.0 / 3628800 + s / 479001600)))));
}

// Sine of x + quarters * pi/2.
double Wave(double x, int quarters) {
    if (!(std::fabs(x) < Infinity)) return NaN;
    if (std::fabs(x) > 1e8) x = std::fmod(x, 2 * PiD); // the angle isn't known that precisely any more

    // pi/2 in two parts: the first has few enough bits that its multiples are exact.
    double turns = std::nearbyint(x * (2 / PiD));
    double rest = x - turns * 1.57079631090164184570 - turns * 1.58932547735281966916e-8;
    switch ((int(turns) + quarters) & 3) {
    case 0: return SinSeries(rest);
    case 1: return CosSeries(rest);
    case 2: return -SinSeries(rest);
    default: return -CosSeries(rest);
    }
}

double ArcTan(double x) {
    if (x < 0) return -ArcTan(-x);
    if (x > 1) return PiD / 2 - ArcTan(1 / x);
    // Above tan 15 degrees, turn back by 30.
    constexpr double Root3 = 1.73205080756887729353;
    double base = 0;
    if (x > 0.26794919243112270647) {
        base = PiD / 6;
        x = (x * Root3 - 1) / (Root3 + x);
    }
    double s = x * x, sum = 0;
    for (int n = 19; n > 1; n -= 2) sum = s * (1.0 / n - sum);
    return base + x * (1 - sum);
}

double ArcTan2(double y, double x) {
    if (y == 0) return std::signbit(x) ? std::copysign(PiD, y) : y;
    if (x == 0) return std::copysign(PiD / 2, y);
    double angle = ArcTan(y / x);
    return x > 0 ? angle : angle + std::copysign(PiD, y);
}

// 2^exponent, for exponents of normal doubles.
double PowerOfTwo(int exponent) { return std::bit_cast<double>(uint64_t(exponent + 1023) << 52); }

double ExpD(double x) {
    if (std::isnan(x)) return x;
    if (x > 90) return Infinity; // beyond a float's range
    if (x < -110) return 0;
    double twos = std::nearbyint(x / Ln2);
    double rest = x - twos * Ln2, sum = 0;
    for (double factorial : {39916800., 3628800., 362880., 40320., 5040., 720., 120., 24., 6., 2., 1., 1.}) {
        sum = sum * rest + 1 / factorial;
    }
    return sum * PowerOfTwo(int(twos));
}

double LogD(double x) {
    if (x == 0) return -Infinity;
    if (!(x > 0)) return NaN;
    if (x == Infinity) return x;
    // x = mantissa * 2^twos, with the mantissa around 1; then twice the inverse hyperbolic tangent.
    uint64_t bits = std::bit_cast<uint64_t>(x);
    int twos = int(bits >> 52) - 1023;
    double mantissa = std::bit_cast<double>((bits & 0xFFFFFFFFFFFFF) | 0x3FF0000000000000);
    if (mantissa > 1.41421356237309504880) mantissa /= 2, ++twos;
    double s = (mantissa - 1) / (mantissa + 1), square = s * s, sum = 0;
    for (int n = 19; n > 1; n -= 2) sum = square * (1.0 / n + sum);
    return twos * Ln2 + 2 * s * (1 + sum);
}
}

float Sin(float x) { return float(Wave(x, 0)); }
float Cos(float x) { return float(Wave(x, 1)); }
float Tan(float x) { return float(Wave(x, 0) / Wave(x, 1)); }

float Asin(float x) {
    double sine = Clamp(x, -1.0f, 1.0f);
    return float(ArcTan2(sine, std::sqrt((1 - sine) * (1 + sine))));
}

float Acos(float x) {
    double cosine = Clamp(x, -1.0f, 1.0f);
    return float(ArcTan2(std::sqrt((1 - cosine) * (1 + cosine)), cosine));
}

float Atan(float x) { return float(ArcTan(x)); }
float Atan2(float y, float x) { return float(ArcTan2(y, x)); }
float Exp(float x) { return float(ExpD(x)); }
float Log(float x) { return float(LogD(x)); }

float Pow(float x, float y) {
    if (y == 0 || x == 1) return 1;
    if (x > 0) return float(ExpD(y * LogD(x)));
    // Zero and negative numbers only have powers for whole exponents, and zero for other positive ones too.
    bool whole = std::floor(y) == y, odd = whole && std::fmod(y, 2.0f) != 0;
    if (x != 0 && !whole) return float(NaN);
    double size = x == 0 ? (y > 0 ? 0 : Infinity) : ExpD(y * LogD(-double(x)));
    return float(odd ? std::copysign(size, x) : size);
}

float InverseLerp(float a, float b, float value) { return a == b ? 0 : Clamp01((value - a) / (b - a)); }

float SmoothStep(float a, float b, float t) {
    t = Clamp01(t);
    t = t * t * (3 - 2 * t);
    return b * t + a * (1 - t);
}

float MoveTowards(float from, float to, float maxStep) {
    return Abs(to - from) <= maxStep ? to : from + Sign(to - from) * maxStep;
}

float Repeat(float x, float length) { return Clamp(x - std::floor(x / length) * length, 0.0f, length); }

float PingPong(float x, float length) { return length - Abs(Repeat(x, length * 2) - length); }

float DeltaAngle(float from, float to) {
    float delta = Repeat(to - from, 360);
    return delta > 180 ? delta - 360 : delta;
}

float LerpAngle(float a, float b, float t) { return a + DeltaAngle(a, b) * Clamp01(t); }

float MoveTowardsAngle(float from, float to, float maxStep) {
    float delta = DeltaAngle(from, to);
    return Abs(delta) <= maxStep ? to : MoveTowards(from, from + delta, maxStep);
}

bool Approximately(float a, float b) {
    return Abs(b - a) < Max(1e-6f * Max(Abs(a), Abs(b)), std::numeric_limits<float>::denorm_min() * 8);
}

float SmoothDamp(float current, float target, float& velocity, float smoothTime, float deltaTime,
                 float maxSpeed) {
    if (deltaTime <= 0) return current;
    smoothTime = Max(0.0001f, smoothTime);
    // The spring's exact decay e^-x, as a quotient that holds for long steps too.
    float omega = 2 / smoothTime, x = omega * deltaTime;
    float decay = 1 / (1 + x + 0.48f * x * x + 0.235f * x * x * x);

    float reach = maxSpeed * smoothTime;
    float change = Clamp(current - target, -reach, reach);
    float step = (velocity + omega * change) * deltaTime;
    velocity = (velocity - omega * step) * decay;
    float result = current - change + (change + step) * decay;
    if ((target > current) == (result > target)) { // past the target
        velocity = 0;
        return target;
    }
    return result;
}

float SmoothDampAngle(float current, float target, float& velocity, float smoothTime, float deltaTime,
                      float maxSpeed) {
    return SmoothDamp(current, current + DeltaAngle(current, target), velocity, smoothTime, deltaTime,
                      maxSpeed);
}
