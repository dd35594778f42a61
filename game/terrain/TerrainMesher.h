// The surface of one chunk as triangles: marching cubes over its cells. Can be made on any thread.
#pragma once

#include "engine/math/Vector.h"

#include <cstdint>
#include <vector>

struct TerrainField;

struct ChunkSurface {
    std::vector<Vector3> positions, normals; // in the terrain's space
    std::vector<float> stillness;
    std::vector<std::vector<uint32_t>> triangles; // for each type of flesh, three corners each

    size_t TriangleCount() const;
};

// How still each type's vertices are, from 0 to 1, and over how many samples that fades into its neighbours
struct TerrainStillness {
    float ofType[8] = {};
    int blend = 1;
    bool Any() const;
};

// `density` is the field's own or a copy of it, so that the field can change while this runs. If a layer is given, only
// the triangles of that type are made.
ChunkSurface MakeChunkSurface(const TerrainField& field, const std::vector<float>& density, int chunk,
                              const TerrainStillness& stillness, int onlyLayer = -1);

// The type of flesh that players see at a point on the surface or next to it: that of the nearest triangle. Deeper
// inside, it is that of the nearest solid sample, and in the open -1.
int VisibleType(const TerrainField& field, Vector3 local);
