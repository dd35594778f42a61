/*
 * Finds the nearest triangle that a ray meets by testing them all in turn, without any search
 * structure.
 */
#include "engine/geometry/MeshRay.h"

// The distance to a triangle, or 0.
static float Meet(Vector3 origin, Vector3 direction, Vector3 a, Vector3 b, Vector3 c) {
    Vector3 ab = b - a, ac = c - a, p = Cross(direction, ac);
    float size = Dot(ab, p);
    // The ray runs parallel to the triangle, or the triangle has no area.
    if (Abs(size) < 1e-12f) return 0;
    Vector3 from = origin - a, q = Cross(from, ab);
    float u = Dot(from, p) / size, v = Dot(direction, q) / size;
    return u < 0 || v < 0 || u + v > 1 ? 0 : Max(Dot(ac, q) / size, 0);
}

bool RayHits(const Mesh& mesh, Vector3 origin, Vector3 direction, MeshHit& hit) {
    // Only the corners are reset: a distance set by the caller stays and limits the reach.
    hit.corners = nullptr;
    for (size_t i = 0; i + 2 < mesh.indices.size(); i += 3) {
        const uint32_t* corners = &mesh.indices[i];
        float distance = Meet(origin, direction, mesh.positions[corners[0]], mesh.positions[corners[1]],
                              mesh.positions[corners[2]]);
        if (distance > 0 && distance < hit.distance) hit = {distance, corners};
    }
    return hit.corners;
}
