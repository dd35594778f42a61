#include "game/terrain/EggMeshGenerator.h"

#include "engine/objects/Transform.h"

COMPONENT_CLASS(EggMeshGenerator) {
    PRIVATE_FIELDS(height, radius, sharpness, shellThickness, uvBias, resolution);
}

// With the latitude's sine in y and its cosine in the length of (x, z), no angle is needed.
Vector3 EggMeshGenerator::EggDeform(Vector3 direction, float radius, float height, float sharpness) {
    if (direction == Vector3()) return {radius, 0, 0};
    float width = radius * (1 - direction.y * sharpness);
    return {direction.x * width, direction.y * height, direction.z * width};
}

Vector3 EggMeshGenerator::GetOuterPoint(Vector3 direction) const {
    return EggDeform(direction.Normalized(), _radius, _height);
}

float EggMeshGenerator::SurfaceHeight(Vector3 direction) const {
    return transform.ToWorldVector(GetOuterPoint(direction) - GetOuterPoint({0, -1, 0})).y;
}

Vector3 EggMeshGenerator::GetInnerPoint(Vector3 direction) const {
    return EggDeform(direction.Normalized(), _radius - _shellThickness, _height - _shellThickness);
}

Vector3 EggMeshGenerator::GetSurfaceNormal(Vector3 direction) const {
    return SurfaceNormal(direction, _radius, _height, _sharpness);
}

// Perpendicular to two short steps on the surface
Vector3 EggMeshGenerator::SurfaceNormal(Vector3 direction, float radius, float height, float sharpness) {
    constexpr float Step = 0.001f;
    Vector3 d = direction.Normalized();
    Vector3 reference = Abs(d.y) < 0.99f ? Vector3::Up() : Vector3::Right();
    Vector3 t1 = Cross(d, reference).Normalized();
    Vector3 t2 = Cross(d, t1).Normalized();

    auto at = [&](Vector3 on) { return EggDeform(on, radius, height, sharpness); };
    Vector3 p0 = at(d);
    Vector3 p1 = at((d + t1 * Step).Normalized());
    Vector3 p2 = at((d + t2 * Step).Normalized());
    Vector3 normal = Cross(p1 - p0, p2 - p0).Normalized();
    return Dot(normal, p0) < 0 ? -normal : normal;
}

// Finds the latitude by bisection: the higher on the sphere, the higher on the egg. Slopes are compared by
// cross-multiplying, which needs no angles.
Vector3 EggMeshGenerator::SphereDirOf(Vector3 p) const {
    float across = Sqrt(p.x * p.x + p.z * p.z);
    float low = -Pi / 2, high = Pi / 2;
    for (int i = 0; i < 24; ++i) {
        float middle = (low + high) * 0.5f, sine = Sin(middle), cosine = Max(Cos(middle), 0);
        float up = sine * _height, out = cosine * _radius * (1 - sine * _sharpness);
        (up * across < p.y * out ? low : high) = middle;
    }
    float latitude = (low + high) * 0.5f, ring = Cos(latitude);
    if (across == 0) return {ring, Sin(latitude), 0};
    return {ring * (p.x / across), Sin(latitude), ring * (p.z / across)};
}

// Inside the surface's ring at the point's own height
bool EggMeshGenerator::IsInsideOuter(Vector3 p) const {
    if (p.SqrLength() < 1e-8f) return true;
    float sine = p.y / _height;
    if (sine * sine >= 1) return false;
    float width = _radius * (1 - sine * _sharpness);
    return p.x * p.x + p.z * p.z < width * width * (1 - sine * sine);
}

bool EggMeshGenerator::RaycastOuter(Vector3 origin, Vector3 direction, float maxDistance,
                                    Vector3& hit) const {
    hit = {};
    Vector3 d = direction.Normalized();
    auto isInside = [&](float distance) { return IsInsideOuter(origin + d * distance); };

    // The part of the ray inside a sphere around the egg
    float around = Max(_height, _radius * (Abs(_sharpness) + 1)) * 1.01f;
    float nearest = -Dot(origin, d);
    float missedBy = origin.SqrLength() - nearest * nearest; // squared
    if (missedBy > around * around) return false;
    float half = Sqrt(around * around - missedBy);
    float start = Max(0, nearest - half), end = Min(maxDistance, nearest + half);
    if (start > end) return false;
    if (isInside(start)) {
        hit = origin + d * start;
        return true;
    }

    // March to the first point inside, then close in on the surface.
    float step = Max(0.01f, 0.02f * Min(_radius, _height));
    float outside = start, inside = start + step;
    for (; inside <= end && !isInside(inside); inside += step) outside = inside;
    if (inside > end) return false;
    for (int i = 0; i < 20; ++i) {
        float middle = (outside + inside) * 0.5f;
        (isInside(middle) ? inside : outside) = middle;
    }
    hit = origin + d * inside;
    return true;
}

void EggMeshGenerator::EnsureArcLengthTable() const {
    std::call_once(_arcFractionsMade, [&] {
        constexpr float Step = Pi / ArcTableSize;
        auto& table = _arcFractionTable;
        for (int k = ArcTableSize - 1; k >= 0; --k) {
            float latitude = (float(k) + 0.5f) * Step - Pi / 2, s = Sin(latitude), c = Cos(latitude);
            float up = _height * c, out = _radius * (-s + _sharpness * (s * s - c * c));
            table[size_t(k)] = table[size_t(k) + 1] + Sqrt(up * up + out * out) * Step;
        }
        if (float whole = table[0]; whole > 0)
            for (float& way : table) way /= whole;
    });
}

Vector2 EggMeshGenerator::GetEqualAreaUV(Vector3 direction) const {
    EnsureArcLengthTable();
    Vector3 d = direction.Normalized();
    float t = (Asin(d.y) + Pi / 2) / Pi * ArcTableSize;
    int i = Clamp(FloorToInt(t), 0, ArcTableSize - 1);
    float a = _arcFractionTable[size_t(i)], b = _arcFractionTable[size_t(i) + 1];
    float out = 0.5f * Pow(Lerp(a, b, t - float(i)), _uvBias);

    float across = Sqrt(d.x * d.x + d.z * d.z);
    if (across == 0) return {0.5f + out, 0.5f};
    return {0.5f + out * (d.x / across), 0.5f + out * (d.z / across)};
}

Vector3 EggMeshGenerator::CubePoint(int face, int i, int j, int res) {
    float u = float(i) * 2 / float(res) - 1, v = float(j) * 2 / float(res) - 1;
    switch (face) {
    case 0: return {1, v, u};
    case 1: return {-1, v, -u};
    case 2: return {u, 1, v};
    case 3: return {u, -1, -v};
    case 4: return {-u, v, 1};
    case 5: return {u, v, -1};
    default: return {};
    }
}

int EggMeshGenerator::VertexKey(Vector3 p, int res) {
    auto step = [&](float x) { return RoundToInt((x + 1) * float(res) * 0.5f); };
    return step(p.z) + (res + 1) * (step(p.y) + (res + 1) * step(p.x));
}
