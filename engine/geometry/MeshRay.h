// Where a ray meets a mesh, in the mesh's own space. Sees both sides of its triangles.
#pragma once

#include "engine/geometry/Mesh.h"

struct MeshHit {
    float distance = 1e30f;            // in lengths of the direction; anything farther isn't a hit
    const uint32_t* corners = nullptr; // of the triangle, in the mesh's indices
};
bool RayHits(const Mesh& mesh, Vector3 origin, Vector3 direction, MeshHit& hit);
