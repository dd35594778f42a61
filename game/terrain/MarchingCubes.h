// What the meshers of diggable fields share: the triangles of a cell, and the vertices these have in common
#pragma once

#include "game/terrain/MarchingTables.h"

#include <algorithm>
#include <utility>
#include <vector>

// A corner of the surface, between two neighbouring samples
struct SurfaceCorner {
    Vector3Int solid, open;
};

// Calls add(corners) with the three corners of each triangle. The case has a bit for each solid corner of the
// cell, in the order of MarchingTables::CornerOffsets.
template <class Add>
void ForEachTriangle(Vector3Int cell, int cubeCase, Add&& add) {
    if (cubeCase == 0 || cubeCase == 255) return;
    auto& edges = MarchingTables::TriangulationTable[size_t(cubeCase)];
    for (size_t i = 0; edges[i] >= 0; i += 3) {
        SurfaceCorner corners[3];
        for (size_t k = 0; k < 3; ++k) {
            int a = MarchingTables::CornerIndexAFromEdge[edges[i + k]];
            int b = MarchingTables::CornerIndexBFromEdge[edges[i + k]];
            if (!(cubeCase >> a & 1)) std::swap(a, b);
            corners[k] = {cell + MarchingTables::CornerOffsets[a], cell + MarchingTables::CornerOffsets[b]};
        }
        add(corners);
    }
}

// The vertex at each corner of the surface, in a cube with that many samples along its edge
class SharedVertices {
public:
    explicit SharedVertices(int points)
        : _points(points), _vertices(size_t(points) * size_t(points) * size_t(points) * 3, None) {}

    // The corner's vertex; make(lower, upper) adds one between these two samples, so that neighbouring cells agree.
    template <class Make>
    uint32_t Get(const SurfaceCorner& corner, Make&& make) {
        auto [a, b] = corner;
        int axis = a.x != b.x ? 0 : a.y != b.y ? 1 : 2;
        if (a.x + a.y + a.z > b.x + b.y + b.z) std::swap(a, b);
        uint32_t& vertex = _vertices[size_t((a.x + _points * (a.y + _points * a.z)) * 3 + axis)];
        if (vertex == None) vertex = make(a, b);
        return vertex;
    }

private:
    static constexpr uint32_t None = UINT32_MAX;
    int _points;
    std::vector<uint32_t> _vertices;
};
