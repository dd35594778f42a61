// The extent of the egg's untouched flesh, in the egg's local space: a thick skin below the shell around a hollow
// heart. Its layers follow the egg on the outside and become spheres toward the inside.
#pragma once

#include "engine/math/Vector.h"

struct TerrainShape {
    float radius = 4.7f, height = 6.7f; // of the flesh's outer surface; the height from the centre to a pole
    float sharpness = 0.2f;
    float thickness = 2;
    float sphereBlendStart = 0.3f, sphereBlendEnd = 0.8f; // depths between which layers become spheres

    float Depth(Vector3 p) const;  // 0 at the outer surface, 1 at the heart's
    float Height(Vector3 p) const; // 0 at the bottom, 1 at the top

    // Approximate metres to the nearest surface; negative inside the flesh
    float SignedDistance(Vector3 p) const;

    // Positive outside the outer surface, measured horizontally from the surface at the same height
    float DistanceOutside(Vector3 p) const;

    static float SphereBlend(float depth, float start, float end);

private:
    struct Layer {
        float radius, height, sharpness;
        bool Contains(float across, float up) const;
        float SignedDistance(Vector3 p) const;
    };
    Layer LayerAt(float depth) const;
};
