// How a surface runs through a cube whose corners are inside or outside: the standard marching-cubes tables.
// Corner i sets bit i of a cube's case. Edge e joins the corners CornerIndexAFromEdge[e] and CornerIndexBFromEdge[e].
#pragma once

#include "engine/math/Vector.h"

#include <array>
#include <cstdint>

struct MarchingTables {
    // Up to five triangles for each case, three edges each, then -1
    static const std::array<std::array<int8_t, 16>, 256> TriangulationTable;

    static constexpr Vector3Int CornerOffsets[8] = {{0, 0, 0}, {1, 0, 0}, {1, 0, 1}, {0, 0, 1},
                                                    {0, 1, 0}, {1, 1, 0}, {1, 1, 1}, {0, 1, 1}};
    static constexpr int CornerIndexAFromEdge[12] = {0, 1, 2, 3, 4, 5, 6, 7, 0, 1, 2, 3};
    static constexpr int CornerIndexBFromEdge[12] = {1, 2, 3, 0, 5, 6, 7, 4, 4, 5, 6, 7};
};
