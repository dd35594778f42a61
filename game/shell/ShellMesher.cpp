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

// A zigzag between both ends of a closed ring, as corners of it. Of n vertices it makes n - 2 triangles.
void StripTriangulate(size_t count, std::vector<size_t>& strip) {
    strip.clear();
    size_t low = 0, high = count - 1;
    for (bool fromLow = true; high - low > 1; fromLow = !fromLow) {
        if (fromLow)
            strip.insert(strip.end(), {low, low + 1, high}), ++low;
        else
            strip.insert(strip.end(), {high, low, high - 1}), --high;
    }
}

// Smoothed seams push some corners of cells so far in that a triangle would stand upright or turn over. There
// the zigzag begins at another corner of the ring: the one with which all triangles lie flattest.
size_t ChooseStart(std::span<const Vector3> ring, std::span<const size_t> strip, Vector3 up) {
    constexpr float FlatEnough = 0.97f;
    size_t start = 0;
    float best = -2;
    for (size_t i = 0; i < ring.size() && best < FlatEnough; ++i) {
        float worst = 1;
        for (size_t k = 0; k < strip.size() && worst > best; k += 3) {
            Vector3 a = ring[(strip[k] + i) % ring.size()], b = ring[(strip[k + 1] + i) % ring.size()],
                    c = ring[(strip[k + 2] + i) % ring.size()];
            worst = Min(worst, Dot(Cross(b - a, c - a).Normalized(), up));
        }
        if (worst > best) best = worst, start = i;
    }
    return start;
}

}

std::shared_ptr<Mesh> ShellMesher::BuildChunkMesh(std::span<const int> cells, float smallness) const {
    thread_local Mesh mesh; // in which all are built; each then takes the memory that it needs
    thread_local std::vector<ChunkVertex> vertices;
    thread_local LongKeyMap indexOf; // of vertices, by their key
    thread_local std::vector<int> keys;
    thread_local std::vector<uint32_t> ring;
    thread_local std::vector<Vector3> outerRing;
    thread_local std::vector<size_t> strip;
    vertices.clear(), indexOf.Clear();
    mesh.positions.clear(), mesh.normals.clear(), mesh.colors.clear(), mesh.indices.clear();
    mesh.uv[0].clear(), mesh.uv[2].clear();

    auto addVertex = [&](Vector3 position, Vector3 normal, Vector2 uv, Color color) {
        // Where on a round egg the point would be.
        float y = Clamp(position.y / egg.Height(), -1.0f, 1.0f);
        Vector2 around = Vector2{position.x, position.z}.Normalized() * Sqrt(1 - y * y);
        bool takesSkin = color.g == 0 && color.b == 0;
        mesh.positions.push_back(position);
        mesh.normals.push_back(normal);
        mesh.uv[0].push_back({uv.x, uv.y, 0, 0});
        mesh.uv[2].push_back({around.x, y, around.y, takesSkin ? 1.0f : 0.0f});
        mesh.colors.push_back(color);
    };
    auto sharedVertex = [&](int key) {
        int& index = indexOf[uint64_t(key)];
        if (index >= 0) return uint32_t(index);
        index = int(vertices.size());
        Vector3 direction = grid.ResolveDir(key), normal = egg.GetSurfaceNormal(direction);
        ChunkVertex vertex{egg.GetOuterPoint(direction), egg.GetInnerPoint(direction),
                           egg.GetEqualAreaUV(direction), detachedScar.value_or(grid.VertexScar(key))};
        if (!detachedScar) vertex.outer += normal * (vertex.scar * Max(scarProudOffset, 0));
        addVertex(vertex.outer, normal, vertex.uv, {smallness, 0, 0, vertex.scar});
        addVertex(vertex.inner, -normal, vertex.uv, {smallness, 0, 1, vertex.scar});
        vertices.push_back(vertex);
        return uint32_t(index);
    };

    for (int cell : cells) {
        keys.clear(), ring.clear(), outerRing.clear();
        grid.ExpandRing(cell, keys);
        for (int key : keys) {
            ring.push_back(sharedVertex(key));
            outerRing.push_back(vertices[ring.back()].outer);
        }
        StripTriangulate(ring.size(), strip);
        size_t start = ChooseStart(outerRing, strip, egg.GetSurfaceNormal(grid.Cell(cell).sphereCentroid));
        auto corner = [&](size_t i) { return ring[(strip[i] + start) % ring.size()] * 2; };
        for (size_t i = 0; i < strip.size(); i += 3)
            for (uint32_t index : {corner(i), corner(i + 1), corner(i + 2)}) mesh.indices.push_back(index);
        for (size_t i = 0; i < strip.size(); i += 3)
            for (uint32_t index : {corner(i), corner(i + 2), corner(i + 1)})
                mesh.indices.push_back(index + 1);
    }

    for (auto [keyA, keyB] : grid.ComputeChunkBoundaryEdges(cells)) {
        uint32_t indexA = sharedVertex(keyA);
        const ChunkVertex &a = vertices[indexA], &b = vertices[sharedVertex(keyB)];
        mesh.uv[0][indexA * 2].z = 1;
        uint32_t first = uint32_t(mesh.positions.size());
        Vector3 normal = Cross(b.inner - a.outer, b.outer - a.outer).Normalized();
        Color color{smallness, 1, 0, Max(grid.VertexScar(keyA), grid.VertexScar(keyB))};
        addVertex(a.outer, normal, a.uv, color);
        addVertex(b.outer, normal, b.uv, color);
        addVertex(b.inner, normal, b.uv, color);
        addVertex(a.inner, normal, a.uv, color);
        for (uint32_t corner : {0u, 2u, 1u, 0u, 3u, 2u}) mesh.indices.push_back(first + corner);
    }
    mesh.Changed();
    return std::make_shared<Mesh>(mesh);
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
