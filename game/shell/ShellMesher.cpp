#include "game/shell/ShellMesher.h"

#include "engine/geometry/Mesh.h"
#include "game/shell/ShellGrid.h"
#include "game/terrain/EggMeshGenerator.h"

namespace {

// A zigzag between both ends of a closed ring, as indices into it. It turns n vertices into n - 2 triangles.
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

// Smoothed seams push some corners of cells so far in that a triangle would stand upright or turn over. There the
// zigzag begins at another corner of the ring: the one for which all triangles lie flattest.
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

// The mesh being built. Its memory is reused for one mesh after another.
class ChunkBuilder {
public:
    void Begin(const ShellMesher& mesher, float smallness) {
        _mesher = &mesher;
        _smallness = smallness;
        _vertices.clear(), _indexOf.Clear();
        _mesh.positions.clear(), _mesh.normals.clear(), _mesh.colors.clear(), _mesh.indices.clear();
        _mesh.uv[0].clear(), _mesh.uv[2].clear();
    }

    // Its outer and its inner surface.
    void AddCell(int cell) {
        const ShellGrid& grid = _mesher->grid;
        _keys.clear(), _ring.clear(), _outerRing.clear();
        grid.ExpandRing(cell, _keys);
        for (int key : _keys) {
            _ring.push_back(VertexOf(key));
            _outerRing.push_back(_vertices[_ring.back()].outer);
        }
        StripTriangulate(_ring.size(), _strip);
        Vector3 up = _mesher->egg.GetSurfaceNormal(grid.Cell(cell).sphereCentroid);
        size_t start = ChooseStart(_outerRing, _strip, up);
        auto corner = [&](size_t i) { return _ring[(_strip[i] + start) % _ring.size()] * 2; };
        for (size_t i = 0; i < _strip.size(); i += 3)
            for (uint32_t outer : {corner(i), corner(i + 1), corner(i + 2)}) _mesh.indices.push_back(outer);
        for (size_t i = 0; i < _strip.size(); i += 3)
            for (uint32_t outer : {corner(i), corner(i + 2), corner(i + 1)})
                _mesh.indices.push_back(outer + 1);
    }

    // Between two neighbours on the outline.
    void AddWall(int keyA, int keyB) {
        uint32_t indexA = VertexOf(keyA), indexB = VertexOf(keyB), first = uint32_t(_mesh.positions.size());
        const Vertex &a = _vertices[indexA], &b = _vertices[indexB];
        _mesh.uv[0][indexA * 2].z = 1;
        Vector3 normal = Cross(b.inner - a.outer, b.outer - a.outer).Normalized();
        const ShellGrid& grid = _mesher->grid;
        Color color{_smallness, 1, 0, Max(grid.VertexScar(keyA), grid.VertexScar(keyB))};
        AddPoint(a.outer, normal, a.uv, color);
        AddPoint(b.outer, normal, b.uv, color);
        AddPoint(b.inner, normal, b.uv, color);
        AddPoint(a.inner, normal, a.uv, color);
        for (uint32_t corner : {0u, 2u, 1u, 0u, 3u, 2u}) _mesh.indices.push_back(first + corner);
    }

    std::shared_ptr<Mesh> Finish() {
        _mesh.Changed();
        return std::make_shared<Mesh>(_mesh); // a copy with only as much memory as it needs
    }

private:
    // A vertex of the grid. In the mesh its outer point has an even index, and its inner point the next.
    struct Vertex {
        Vector3 outer, inner;
        Vector2 uv;
    };

    uint32_t VertexOf(int key) {
        int& index = _indexOf[uint64_t(key)];
        if (index >= 0) return uint32_t(index);
        index = int(_vertices.size());
        auto& [grid, egg, scarProudOffset, detachedScar] = *_mesher;
        Vector3 direction = grid.ResolveDir(key), normal = egg.GetSurfaceNormal(direction);
        float scar = detachedScar.value_or(grid.VertexScar(key));
        Vertex vertex{egg.GetOuterPoint(direction), egg.GetInnerPoint(direction),
                      egg.GetEqualAreaUV(direction)};
        if (!detachedScar) vertex.outer += normal * (scar * Max(scarProudOffset, 0));
        AddPoint(vertex.outer, normal, vertex.uv, {_smallness, 0, 0, scar});
        AddPoint(vertex.inner, -normal, vertex.uv, {_smallness, 0, 1, scar});
        _vertices.push_back(vertex);
        return uint32_t(index);
    }

    void AddPoint(Vector3 position, Vector3 normal, Vector2 uv, Color color) {
        // Where the point would be on a round egg.
        float y = Clamp(position.y / _mesher->egg.Height(), -1.0f, 1.0f);
        Vector2 around = Vector2{position.x, position.z}.Normalized() * Sqrt(1 - y * y);
        bool takesSkin = color.g == 0 && color.b == 0;
        _mesh.positions.push_back(position);
        _mesh.normals.push_back(normal);
        _mesh.uv[0].push_back({uv.x, uv.y, 0, 0});
        _mesh.uv[2].push_back({around.x, y, around.y, takesSkin ? 1.0f : 0.0f});
        _mesh.colors.push_back(color);
    }

    const ShellMesher* _mesher = nullptr;
    float _smallness = 0;
    Mesh _mesh;
    std::vector<Vertex> _vertices;
    LongKeyMap _indexOf; // of vertices, by their key in the grid

    // Of one cell
    std::vector<int> _keys;
    std::vector<uint32_t> _ring;
    std::vector<Vector3> _outerRing;
    std::vector<size_t> _strip;
};

}

std::shared_ptr<Mesh> ShellMesher::BuildChunkMesh(std::span<const int> cells, float smallness) const {
    thread_local ChunkBuilder builder;
    builder.Begin(*this, smallness);
    for (int cell : cells) builder.AddCell(cell);
    for (auto [keyA, keyB] : grid.ComputeChunkBoundaryEdges(cells)) builder.AddWall(keyA, keyB);
    return builder.Finish();
}

// From the cells' own corners, because other peers might smooth seams at another time.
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
