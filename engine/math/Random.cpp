#include "engine/math/Random.h"

// A counter with an odd step, whose bits are mixed until no trace of the counting is left (SplitMix64). Any
// seed will do.
uint64_t Random::Bits64() {
    uint64_t x = _state += 0x9E3779B97F4A7C15;
    x = (x ^ x >> 30) * 0xBF58476D1CE4E5B9;
    x = (x ^ x >> 27) * 0x94D049BB133111EB;
    return x ^ x >> 31;
}

float Random::Float(float min, float max) {
    double t = double(Bits()) / UINT32_MAX;
    return float(min + (double(max) - min) * t);
}

int32_t Random::Int(int32_t min, int32_t max) {
    if (max <= min) return min;
    uint64_t span = uint64_t(int64_t(max) - min); // up to 32 bits
    return int32_t(min + int64_t(Bits() * span >> 32));
}

Vector2 Random::OnCircle() {
    float angle = Float(0, 2 * Pi);
    return {Cos(angle), Sin(angle)};
}

// The area within a radius grows with its square, the volume with its cube.
Vector2 Random::InCircle() {
    float radius = Sqrt(Value());
    return OnCircle() * radius;
}

Vector3 Random::OnSphere() {
    float z = Float(-1, 1); // slices of equal height have equal surfaces
    Vector2 around = OnCircle() * Sqrt(1 - z * z);
    return {around.x, around.y, z};
}

Vector3 Random::InSphere() {
    float radius = Pow(Value(), 1 / 3.0f);
    return OnSphere() * radius;
}
