/*
 * Builds the lattice of cells, divides cells on request and finds the outlines of groups of them.
 * BuildGrid comes first; EnsureSubdivided then appends children, new vertices and cached
 * midpoints, and the outline methods follow those midpoints to match coarse cells with finer
 * neighbours. Paths name a cell by its way down from the lattice, so it can be found or made
 * again. Value noise, computed at the end of the code, decides how far vertices stray. An open
 * Journal records the additions and takes them back.
 */
#include "game/shell/ShellGrid.h"

#include "game/terrain/EggMeshGenerator.h"

#include <algorithm>
#include <numeric>
#include <stdexcept>

namespace {
// The low 18 bits of a key hold the base cell and the rest the depth. A resolution of 209 gives 6
// * 209 * 209 = 262086 base cells, which fit below 262144; 210 would not. Sixteen steps of two
// bits fill a path's 32 bits.
constexpr int CellKeyDepthShift = 18, CellKeyBaseMask = 0x3FFFF, MaxCellPathSteps = 16;
}

void ShellGrid::BuildGrid(int resolution) {
    _resolution = resolution;
    int side = resolution + 1;
    _cellList.clear(), _links.clear(), _midpointCache.Clear();
    // There is a slot for every lattice point of the full cube, and those inside it stay zero.
    // With a resolution of 2 that makes 27 slots, so the first vertex added by a division is
    // number 27.
    _vertexDirs.assign(size_t(side * side * side), {});
    _vertexScar.assign(_vertexDirs.size(), 0);
    smoothedDirs.clear();

    for (int face = 0; face < 6; ++face) {
        for (int j = 0; j < resolution; ++j) {
            for (int i = 0; i < resolution; ++i) {
                int keys[4];
                Vector3 sum;
                for (int corner = 0; corner < 4; ++corner) {
                    Vector3 p = EggMeshGenerator::CubePoint(face, i + corner % 2, j + corner / 2, resolution);
                    keys[corner] = EggMeshGenerator::VertexKey(p, resolution);
                    _vertexDirs[size_t(keys[corner])] = p.Normalized();
                    sum += p;
                }
                _cellList.push_back({keys[0], keys[1], keys[2], keys[3], sum.Normalized()});
                // The cell is already in the list, so the last index is its own: a base cell is
                // its own base.
                _links.push_back({.base = CellCount() - 1});
            }
        }
    }
    _baseCellCount = CellCount();
}

int ShellGrid::AddVertex(Vector3 direction) {
    _vertexDirs.push_back(direction);
    _vertexScar.push_back(0);
    return VertexCount() - 1;
}

int ShellGrid::AddCell(int v00, int v10, int v01, int v11, Links links) {
    Vector3 sum = RawDir(v00) + RawDir(v10) + RawDir(v01) + RawDir(v11);
    _cellList.push_back({v00, v10, v01, v11, sum.Normalized()});
    _links.push_back(links);
    return CellCount() - 1;
}

std::array<int, 4> ShellGrid::EnsureSubdivided(int id) {
    if (!HasChildren(id)) {
        // This is a copy because AddCell can move the list in memory.
        GridCell cell = Cell(id);
        int bottom = GetOrCreateMidpoint(cell.vKey00, cell.vKey10);
        int top = GetOrCreateMidpoint(cell.vKey01, cell.vKey11);
        int left = GetOrCreateMidpoint(cell.vKey00, cell.vKey01);
        int right = GetOrCreateMidpoint(cell.vKey10, cell.vKey11);
        int middle = CreateCenterVertex(cell);

        Links links{.parent = id, .base = BaseCellOf(id)};
        // The children must be added in this order and without others between them: Child counts
        // from the first one, and paths store that offset.
        int first = AddCell(cell.vKey00, bottom, left, middle, links);
        AddCell(bottom, cell.vKey10, middle, right, links);
        AddCell(left, middle, cell.vKey01, top, links);
        AddCell(middle, right, top, cell.vKey11, links);
        _links[size_t(id)].firstChild = first;
        if (_gridJournal) _gridJournal->_childrenAdded.push_back(id);

        // Only new vertices need raising, as the corners have their level already. A midpoint
        // shared with a neighbour keeps the higher of the two.
        if (float scar = ScarForCell(id); scar > 0)
            for (int vertex : {bottom, top, left, right, middle}) RaiseVertexScar(vertex, scar);
    }
    return {Child(id, 0), Child(id, 1), Child(id, 2), Child(id, 3)};
}

// Children come out in the order of their parents, four for each entry, even if a cell is listed
// twice.
std::vector<int> ShellGrid::SubdivideCells(std::span<const int> cells) {
    std::vector<int> finer;
    finer.reserve(cells.size() * 4);
    for (int cell : cells)
        for (int child : EnsureSubdivided(cell)) finer.push_back(child);
    return finer;
}

// Two cells share the midpoint of their common side. Whichever is divided first decides where it is.
int ShellGrid::GetOrCreateMidpoint(int a, int b) {
    uint64_t key = PackEdgeKey(a, b);
    if (int known = _midpointCache.Find(key); known >= 0) return known;
    Vector3 from = RawDir(a), to = RawDir(b);
    float t = 0.5f;
    if (roughness.subdivisionJitter > 0) {
        float noise =
            FBM((from + to).Normalized(), roughness.subdivisionNoiseFreq, roughness.noiseOctaves, 53.7f);
        // The noise lies between -1 and 1, so a jitter of 0.5 gives 0.325 to 0.675. The limits
        // begin to matter above a jitter of 1 and keep the vertex away from both ends.
        t = Clamp(noise * roughness.subdivisionJitter * 0.35f + 0.5f, 0.15f, 0.85f);
    }
    int vertex = AddVertex(Lerp(from, to, t).Normalized());
    _midpointCache[key] = vertex;
    if (_gridJournal) _gridJournal->_midpoints.push_back(key);
    return vertex;
}

// No other cell shares this vertex, so it isn't cached. With a jitter of 0.5, each of its two
// sideways moves is at most an eighth of the diagonal.
int ShellGrid::CreateCenterVertex(const GridCell& cell) {
    Vector3 d00 = RawDir(cell.vKey00), d11 = RawDir(cell.vKey11);
    Vector3 centre = (d00 + RawDir(cell.vKey10) + RawDir(cell.vKey01) + d11).Normalized();
    if (roughness.subdivisionJitter > 0) {
        float diagonal = Acos(Dot(d00, d11));
        centre = DisplaceDirection(centre, diagonal * roughness.subdivisionJitter * 0.25f,
                                   roughness.subdivisionNoiseFreq, 167.1f, 311.8f);
    }
    return AddVertex(centre);
}

// Climbs from the cell to its base, so the deepest step is read first and ends up highest. For
// child 1 of child 2 of base cell 5, the path grows from 1 to 1 * 4 + 2 = 6, and the key is 2 *
// 262144 + 5 = 524293.
std::optional<ShellGrid::Path> ShellGrid::TryEncodeCell(int cell) const {
    uint32_t path = 0;
    int steps = 0;
    for (; cell >= _baseCellCount; ++steps) {
        if (steps == MaxCellPathSteps) return {};
        int parent = _links[size_t(cell)].parent;
        path = path << 2 | uint32_t(cell - Child(parent, 0));
        cell = parent;
    }
    return Path{steps << CellKeyDepthShift | cell, int(path)};
}

int ShellGrid::MaterializeCell(Path path) {
    int cell = path.key & CellKeyBaseMask, depth = path.key >> CellKeyDepthShift;
    // A negative key gives a negative depth and is refused here. The path needs no check, since
    // any two bits name one of the four children.
    if (cell >= _baseCellCount || depth < 0 || depth > MaxCellPathSteps)
        throw std::out_of_range("no such cell in the shell");
    // Unsigned, because a path of 16 steps can be negative as an int.
    for (int k = 0; k < depth; ++k) cell = EnsureSubdivided(cell)[uint32_t(path.path) >> 2 * k & 3];
    return cell;
}

// Divides nothing, so the result can be an ancestor of the cell. The base cell isn't checked and
// must exist.
int ShellGrid::FindCell(Path path) const {
    int cell = path.key & CellKeyBaseMask, depth = path.key >> CellKeyDepthShift;
    for (int k = 0; k < depth && HasChildren(cell); ++k)
        cell = Child(cell, int(uint32_t(path.path) >> 2 * k & 3));
    return cell;
}

Vector3 ShellGrid::ResolveDir(int vertex) const {
    // Vertices added after the list was filled lie beyond its end and use their own direction.
    Vector3 smoothed = size_t(vertex) < smoothedDirs.size() ? smoothedDirs[size_t(vertex)] : Vector3();
    return WarpDirection(smoothed == Vector3() ? RawDir(vertex) : smoothed);
}

Vector3 ShellGrid::WarpDirection(Vector3 direction) const {
    if (roughness.surfaceWarp <= 0) return direction;
    // The shift shrinks as the lattice gets finer: with a resolution of 20 and a warp of 1, it is
    // 0.05.
    return DisplaceDirection(direction, roughness.surfaceWarp * (2 / float(_resolution)) * 0.5f,
                             roughness.surfaceWarpFreq, 0, 137.5f);
}

// If a side has midpoint m, and its first half has midpoint n, this adds a, n, m. Leaving out b
// lets ExpandRing join four sides without doubled corners.
void ShellGrid::ExpandEdge(int a, int b, std::vector<int>& chain) const {
    int middle = Midpoint(a, b);
    if (middle < 0) return chain.push_back(a);
    ExpandEdge(a, middle, chain);
    ExpandEdge(middle, b, chain);
}

void ShellGrid::ExpandRing(int cell, std::vector<int>& ring) const {
    auto corners = Cell(cell).Ring();
    for (size_t i = 0; i < 4; ++i) ExpandEdge(corners[i], corners[(i + 1) % 4], ring);
}

std::vector<ShellGrid::Side> ShellGrid::ComputeChunkBoundaryEdges(std::span<const int> cells) const {
    // Kept between calls to save allocations, with a set for each thread, so they must be cleared
    // first.
    thread_local std::vector<int> ring;
    thread_local std::vector<Side> sides;
    thread_local LongKeyMap seen; // a side's index in the list
    sides.clear(), seen.Clear();
    for (int cell : cells) {
        ring.clear();
        ExpandRing(cell, ring);
        for (size_t i = 0; i < ring.size(); ++i) {
            Side side{ring[i], ring[(i + 1) % ring.size()]};
            int& place = seen[PackEdgeKey(side.a, side.b)];
            if (place >= 0) {
                // The side is marked rather than erased, so that the indices in `seen` stay right.
                // Two undivided neighbours have eight sides: seven are stored, one is marked and
                // six remain.
                sides[size_t(place)].a = -1; // both cells have it
                continue;
            }
            place = int(sides.size());
            sides.push_back(side);
        }
    }
    std::vector<Side> outline;
    std::copy_if(sides.begin(), sides.end(), std::back_inserter(outline),
                 [](const Side& side) { return side.a >= 0; });
    return outline;
}

void ShellGrid::RaiseVertexScar(int vertex, float level) {
    float& scar = _vertexScar[size_t(vertex)];
    if (scar >= level) return;
    // The former level has to be noted before it is overwritten.
    if (_gridJournal) _gridJournal->_scars.emplace_back(vertex, scar);
    scar = level;
}

void ShellGrid::RebuildVertexScars() {
    // Raising never lowers a level, so old ones have to go first.
    std::fill(_vertexScar.begin(), _vertexScar.end(), 0.0f);
    for (size_t cell = 0; cell < scars.size(); ++cell)
        if (scars[cell] > 0)
            for (int vertex : _cellList[cell].Corners()) RaiseVertexScar(vertex, scars[cell]);
}

float ShellGrid::ChunkScar01(std::span<const int> cells) const {
    if (cells.empty() || scars.empty()) return 0;
    float sum = 0;
    for (int cell : cells) sum += ScarForCell(cell);
    // Each cell counts the same, whatever its size.
    return sum / float(cells.size());
}

ShellGrid::Journal::Journal(ShellGrid& grid)
    : _grid(grid), _cellCount(grid.CellCount()), _vertexCount(grid.VertexCount()) {
    // The grid knows one journal at a time, so they must not overlap.
    grid._gridJournal = this;
}

ShellGrid::Journal::~Journal() {
    // Goes backwards, since a vertex can be raised twice: from 0 to 0.3 to 0.8 records 0 and then
    // 0.3, and has to end at 0. New vertices are in the list too, so this must precede the
    // resizing.
    for (size_t i = _scars.size(); i-- > 0;) _grid._vertexScar[size_t(_scars[i].first)] = _scars[i].second;
    // A value of -1 reads as no midpoint, so the entry can stay.
    for (uint64_t key : _midpoints) _grid._midpointCache[key] = -1;
    for (int cell : _childrenAdded) _grid._links[size_t(cell)].firstChild = -1;
    // Additions are only ever appended, so cutting the lists to their former length removes just
    // those.
    _grid._cellList.resize(size_t(_cellCount));
    _grid._links.resize(size_t(_cellCount));
    _grid._vertexDirs.resize(size_t(_vertexCount));
    _grid._vertexScar.resize(size_t(_vertexCount));
    _grid._gridJournal = nullptr;
}

std::vector<Vector3> ShellGrid::FibonacciSphere(int count) {
    if (count < 1) return {};
    // The formula below would divide by zero for a single direction.
    if (count == 1) return {Vector3::Up()};
    const float goldenAngle = Pi * (3 - Sqrt(5));
    std::vector<Vector3> directions;
    for (int i = 0; i < count; ++i) {
        float y = 1 - float(2 * i) / float(count - 1), ring = Sqrt(1 - y * y), turn = float(i) * goldenAngle;
        directions.push_back({Cos(turn) * ring, y, Sin(turn) * ring});
    }
    return directions;
}

std::vector<std::vector<int>> ShellGrid::AssignCellsToSeeds(std::span<const Vector3> seeds,
                                                            std::span<const int> cells) const {
    std::vector<std::vector<int>> assigned(seeds.size());
    for (int cell : cells) {
        size_t nearest = 0;
        // Lower than the product of any two unit vectors, so the first seed is taken at first.
        float best = -2;
        for (size_t i = 0; i < seeds.size(); ++i)
            if (float near = Dot(seeds[i], Cell(cell).sphereCentroid); near > best) best = near, nearest = i;
        if (!seeds.empty()) assigned[nearest].push_back(cell);
    }
    return assigned;
}

float ShellGrid::LatticeHash(int x, int y, int z) {
    uint32_t mixed =
        (uint32_t(x) * 73856093u ^ uint32_t(y) * 19349663u ^ uint32_t(z) * 83492791u) * 0x9E3779B1u;
    // Folds the upper and lower halves into 0 to 65535, which become -1 to 1.
    return float(mixed >> 16 ^ (mixed & 0xFFFF)) / 32767.5f - 1;
}

float ShellGrid::ValueNoise3D(Vector3 p) {
    // Rounds down for negative numbers too: -0.25 lies in cell -1 at 0.75, so the noise runs on
    // smoothly through zero.
    int x = FloorToInt(p.x), y = FloorToInt(p.y), z = FloorToInt(p.z);
    auto smooth = [](float f) { return f * f * (3 - 2 * f); };
    float wx = smooth(p.x - float(x)), wy = smooth(p.y - float(y)), wz = smooth(p.z - float(z));
    auto row = [&](int j, int k) {
        return LerpUnclamped(LatticeHash(x, y + j, z + k), LatticeHash(x + 1, y + j, z + k), wx);
    };
    float near = LerpUnclamped(row(0, 0), row(1, 0), wy), far = LerpUnclamped(row(0, 1), row(1, 1), wy);
    return LerpUnclamped(near, far, wz);
}

float ShellGrid::FBM(Vector3 p, float frequency, int octaves, float offset) {
    Vector3 q = p * frequency + Vector3{offset, offset, offset};
    float sum = 0, norm = 0, amplitude = 1;
    for (int i = 0; i < octaves; ++i) {
        sum += amplitude * ValueNoise3D(q);
        norm += amplitude;
        q = q * 2.17f;
        amplitude *= 0.5f;
    }
    // Two octaves weigh 1 + 0.5, and dividing by 1.5 keeps the result within -1 to 1. At least one
    // octave is needed, or this is 0 / 0.
    return sum / norm;
}

Vector3 ShellGrid::DisplaceDirection(Vector3 direction, float shift, float frequency, float offsetA,
                                     float offsetB) const {
    float a = FBM(direction, frequency, roughness.noiseOctaves, offsetA);
    float b = FBM(direction, frequency, roughness.noiseOctaves, offsetB);
    Vector3 t1 = Cross(direction, Vector3::Up());
    // Within about 1.8 degrees of straight up or down, the first product is too short to give a
    // reliable sideways direction.
    if (t1.SqrLength() < 0.001f) t1 = Cross(direction, Vector3::Right());
    t1 = t1.Normalized();
    Vector3 t2 = Cross(direction, t1);
    return (direction + (t1 * a + t2 * b) * shift).Normalized();
}
