#include "game/shell/ShellMesher.h"

#include "engine/geometry/Mesh.h"
#include "game/shell/ShellGrid.h"
#include "game/terrain/EggMeshGenerator.h"

namespace {

// A vertex of the grid in the mesh that is being built. Its outer point has an even index, its inner one the
// next.
struct ChunkVertex {
    Vector3 outer, inner;
    Vector2 uv;
    float scar;
};

// A zigzag between both ends of a closed ring. Of n vertices it makes n - 2 triangles.
void StripTriangulate(std::span<const uint32_t> ring, std::vector<uint32_t>& triangles, bool flip) {
    if (ring.size() < 3) return;
    size_t low = 0, high = ring.size() - 1;
    for (bool fromLow = true; high - low > 1; fromLow = !fromLow) {
        uint32_t a = ring[fromLow ? low : high];
        uint32_t b = ring[fromLow ? high : high - 1], c = ring[fromLow ? low + 1 : low];
        for (uint32_t corner : {a, flip ? c : b, flip ? b : c}) triangles.push_back(corner);
        fromLow ? ++low : --high;
    }
}

}

std::shared_ptr<Mesh> ShellMesher::BuildChunkMesh(std::span<const int> cells, float tint) const {
    auto mesh = std::make_shared<Mesh>();
    thread_local std::vector<ChunkVertex> vertices;
    thread_local LongKeyMap indexOf; // of vertices, by their key and 1
    thread_local std::vector<int> keys;
    thread_local std::vector<uint32_t> outerRing, innerRing;
    vertices.clear(), indexOf.Clear();

    auto addVertex = [&](Vector3 position, Vector3 normal, Vector2 uv, Color color) {
        // Where on a round egg the point would be.
        float y = Clamp(position.y / egg.Height(), -1.0f, 1.0f);
        Vector2 around = Vector2{position.x, position.z}.Normalized() * Sqrt(1 - y * y);
        bool takesSkin = color.g == 0 && color.b == 0;
        mesh->positions.push_back(position);
        mesh->normals.push_back(normal);
        mesh->uv[0].push_back({uv.x, uv.y, 0, 0});
        mesh->uv[2].push_back({around.x, y, around.y, takesSkin ? 1.0f : 0.0f});
        mesh->colors.push_back(color);
    };
    auto sharedVertex = [&](int key) {
        int& index = indexOf[uint64_t(key) + 1];
        if (index >= 0) return uint32_t(index);
        index = int(vertices.size());
        Vector3 direction = grid.ResolveDir(key), normal = egg.GetSurfaceNormal(direction);
        ChunkVertex vertex{egg.GetOuterPoint(direction), egg.GetInnerPoint(direction),
                           egg.GetEqualAreaUV(direction), detachedScar.value_or(grid.VertexScar(key))};
        if (!detachedScar) vertex.outer += normal * (vertex.scar * Max(scarProudOffset, 0));
        addVertex(vertex.outer, normal, vertex.uv, {tint, 0, 0, vertex.scar});
        addVertex(vertex.inner, -normal, vertex.uv, {tint, 0, 1, vertex.scar});
        vertices.push_back(vertex);
        return uint32_t(index);
    };

    for (int cell : cells) {
        keys.clear(), outerRing.clear(), innerRing.clear();
        grid.ExpandRing(cell, keys);
        for (int key : keys) {
            uint32_t vertex = sharedVertex(key);
            outerRing.push_back(vertex * 2);
            innerRing.push_back(vertex * 2 + 1);
        }
        StripTriangulate(outerRing, mesh->indices, true);
        StripTriangulate(innerRing, mesh->indices, false);
    }

    for (auto [keyA, keyB] : grid.ComputeChunkBoundaryEdges(cells)) {
        const ChunkVertex &a = vertices[sharedVertex(keyA)], &b = vertices[sharedVertex(keyB)];
        uint32_t first = uint32_t(mesh->positions.size());
        Vector3 normal = Cross(b.inner - a.outer, b.outer - a.outer).Normalized();
        Color color{tint, 1, 0, Max(grid.VertexScar(keyA), grid.VertexScar(keyB))};
        addVertex(a.outer, normal, a.uv, color);
        addVertex(b.outer, normal, b.uv, color);
        addVertex(b.inner, normal, b.uv, color);
        addVertex(a.inner, normal, a.uv, color);
        for (uint32_t corner : {0u, 2u, 1u, 0u, 3u, 2u}) mesh->indices.push_back(first + corner);
    }
    mesh->Changed();
    return mesh;
}

// From the cells' own corners: seams may be smoothed at another time on other peers.
float ShellMesher::ComputeChunkArea(std::span<const int> cells) const {
    float area = 0;
    for (int cell : cells) {
        Vector3 p[4];
        for (size_t i = 0; i < 4; ++i)
            p[i] = egg.GetOuterPoint(grid.WarpDirection(grid.RawDir(grid.Cell(cell).Corners()[i])));
        area +=
            0.5f * Cross(p[1] - p[0], p[2] - p[0]).Length() + 0.5f * Cross(p[2] - p[1], p[3] - p[1]).Length();
    }
    return area;
}
