/*
 * Answers depth and distance queries about the untouched egg through nested layers. LayerAt
 * shrinks and rounds the outer surface for a given depth, Depth searches for the layer that passes
 * through a point, and SignedDistance combines the outermost and innermost ones.
 */
#include "game/terrain/TerrainShape.h"

float TerrainShape::SphereBlend(float depth, float start, float end) {
    float u = Clamp01((depth - start) / (end - start));
    return u * u * (3 - 2 * u);
}

TerrainShape::Layer TerrainShape::LayerAt(float depth) const {
    // Without a thickness, the flesh reaches the centre.
    float inRadius = radius - (thickness > 1e-4f ? thickness : radius) * depth;
    float inHeight = height - (thickness > 1e-4f ? thickness : height) * depth;
    float round = SphereBlend(depth, sphereBlendStart, sphereBlendEnd);
    // With the defaults, depth 0.5 has radius 3.7 and a blend of 0.352, so the height falls from
    // 5.7 to about 5.
    return {inRadius, Max(inHeight + (inRadius - inHeight) * round, 1e-4f), (1 - round) * sharpness};
}

bool TerrainShape::Layer::Contains(float across, float up) const {
    float h = Clamp(up / height, -1.0f, 1.0f);
    float ring = Max(radius * Sqrt(1 - h * h) * (1 - h * sharpness), 1e-4f);
    return Max(across / ring - 1, Abs(up) / height - 1) < 0;
}

float TerrainShape::Depth(Vector3 p) const {
    float across = Sqrt(p.x * p.x + p.z * p.z);
    float low = 0, high = 1;
    // Relies on deeper layers lying inside shallower ones. Ten halvings leave an error of at most
    // 1/2048, which is also the result outside the egg.
    for (int i = 0; i < 10; ++i) {
        float middle = (low + high) / 2;
        (LayerAt(middle).Contains(across, p.y) ? low : high) = middle;
    }
    return Clamp01((low + high) / 2);
}

float TerrainShape::Height(Vector3 p) const { return Clamp01(p.y / Max(height, 1e-4f) * 0.5f + 0.5f); }

// The egg is a unit sphere in a stretched space: k is the distance from the centre there, and its gradient at this
// point converts k - 1 into metres.
float TerrainShape::Layer::SignedDistance(Vector3 p) const {
    float across = Sqrt(p.x * p.x + p.z * p.z);
    float width = 1 - Clamp(p.y / height, -1.0f, 1.0f) * sharpness;
    float u = across / (radius * width), v = p.y / height;
    float k = Sqrt(u * u + v * v);
    // The gradient vanishes at the centre.
    if (k < 1e-3f) return -Min(radius, height);

    float alongAcross = u / (radius * width);
    float alongUp = v / height;
    // Beyond the poles the width is clamped and no longer changes with height.
    if (Abs(p.y) < height) alongUp += u * u * sharpness / (height * width);
    // Both slopes are k times the gradient, hence the extra k.
    return (k - 1) * k / Sqrt(alongAcross * alongAcross + alongUp * alongUp);
}

float TerrainShape::SignedDistance(Vector3 p) const {
    float outside = LayerAt(0).SignedDistance(p);
    Layer heart = LayerAt(1);
    // Cuts the hollow heart out, unless it has shrunk to nothing.
    return heart.radius > 1e-3f ? Max(outside, -heart.SignedDistance(p)) : outside;
}

float TerrainShape::DistanceOutside(Vector3 p) const {
    float top = Max(height, 1e-4f), b = Clamp(p.y / top, -1.0f, 1.0f);
    float ring = Max((1 - sharpness * b) * radius * Sqrt(1 - b * b), 1e-4f);
    return Max(Sqrt(p.x * p.x + p.z * p.z) - ring, Abs(p.y) - top);
}
