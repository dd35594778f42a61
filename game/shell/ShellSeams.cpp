/*
 * Stores the outline of each registered chunk and smooths the directions of the vertices on these
 * outlines, writing the results to the grid's `smoothedDirs`. Registration queues the ends of
 * sides that came or went, and the next smoothing takes in that queue. It then either rebuilds the
 * graph of neighbours and smooths all of it, or repairs the graph around the queued vertices and
 * smooths only nearby. Both ways start from the raw directions instead of the last result, so
 * their outcomes can be compared, which the verification does.
 */
#include "game/shell/ShellSeams.h"

#include "engine/base/Log.h"

#include <algorithm>
#include <unordered_set>

namespace {

const std::vector<int> s_none;
const std::vector<ShellGrid::Side> s_noSides;

// Grows the list to reach the index, so a later call on the same list can invalidate the
// reference. The index must not be negative.
template <class T>
T& At(std::vector<T>& list, int index) {
    if (list.size() <= size_t(index)) list.resize(size_t(index) + 1);
    return list[size_t(index)];
}
// Doesn't grow the list. A negative index turns into a huge one and also gives `none`, which must
// outlive the use of the returned reference.
template <class T>
const T& At(const std::vector<T>& list, int index, const T& none) {
    return size_t(index) < list.size() ? list[size_t(index)] : none;
}
bool Contains(const std::vector<int>& list, int value) {
    return std::find(list.begin(), list.end(), value) != list.end();
}
bool AddOnce(std::vector<int>& list, int value) {
    if (std::find(list.rbegin(), list.rend(), value) != list.rend()) return false; // usually near the end
    list.push_back(value);
    return true;
}
// Leaves the list in ascending order, so two lists with the same members compare equal afterwards.
void MakeUnique(std::vector<int>& list) {
    std::sort(list.begin(), list.end());
    list.erase(std::unique(list.begin(), list.end()), list.end());
}

}

// The cached graph and its size may stay, because the dirty flag has them rebuilt before smoothing
// uses them again.
void ShellSeams::Clear() {
    _vertexToChunks.clear(), _chunkBoundaryCache.clear(), _boundaryEdgeOwners.clear();
    _smoothPendingVerts.clear();
    _boundaryAdjDirty = true;
}

const std::vector<int>& ShellSeams::ChunksAt(int vertex) const { return At(_vertexToChunks, vertex, s_none); }
const std::vector<int>& ShellSeams::ChunksAlong(int vertex) const {
    return At(_boundaryEdgeOwners, vertex, s_none);
}
const std::vector<ShellGrid::Side>& ShellSeams::BoundaryOf(int chunk) const {
    return At(_chunkBoundaryCache, chunk, s_noSides);
}

// The old outline has to be compared before the new one replaces it. While the graph is dirty
// nothing is queued, as all of it will be built from the stored outlines anyway.
void ShellSeams::RegisterChunkVertices(int chunk, std::span<const int> cells, bool later) {
    std::vector<ShellGrid::Side> sides = _grid.ComputeChunkBoundaryEdges(cells);
    std::vector<ShellGrid::Side>& old = At(_chunkBoundaryCache, chunk);
    _boundaryAdjDirty |= later;
    if (!_boundaryAdjDirty) {
        // The ends of all sides that are in only one of the two outlines.
        std::unordered_set<uint64_t> before, now;
        for (auto [a, b] : old) before.insert(PackEdgeKey(a, b));
        for (auto [a, b] : sides) now.insert(PackEdgeKey(a, b));
        auto queueMissing = [&](const std::vector<ShellGrid::Side>& from, const auto& in) {
            for (auto [a, b] : from)
                if (!in.contains(PackEdgeKey(a, b)))
                    _smoothPendingVerts.push_back(a), _smoothPendingVerts.push_back(b);
        };
        // If sides 1-2 and 2-3 become 1-2 and 2-4, this queues 2 and 4, then 2 and 3. Smoothing
        // removes the duplicates.
        queueMissing(sides, before);
        queueMissing(old, now);
    }
    old = std::move(sides);
    for (auto [a, b] : old)
        AddOnce(At(_boundaryEdgeOwners, a), chunk), AddOnce(At(_boundaryEdgeOwners, b), chunk);

    // Corners inside the chunk count here too, whereas the owners above are only recorded along
    // the outline.
    for (int cell : cells)
        for (int corner : _grid.Cell(cell).Corners()) AddOnce(At(_vertexToChunks, corner), chunk);
}

// The returned list is a member that the next call clears and refills. With 400 vertices on seams,
// up to 100 queued ones are handled incrementally, and more cause a full pass.
const std::vector<int>& ShellSeams::RecomputeGlobalSmoothing() {
    _changedVKeysCache.clear();
    MakeUnique(_smoothPendingVerts);
    bool isOn = boundarySmoothing > 0 && boundarySmoothIterations > 0;
    if (isOn && !_boundaryAdjDirty && _smoothPendingVerts.size() <= _graphSize / 4) {
        SmoothIncrementally();
        return _changedVKeysCache;
    }

    std::vector<Vector3> before = std::move(_grid.smoothedDirs);
    _grid.smoothedDirs.clear();
    if (isOn) {
        if (_boundaryAdjDirty || !_smoothPendingVerts.empty()) {
            _cachedBoundaryAdj = BuildGraph();
            // Counts only vertices that have neighbours. The graph itself has an entry for each
            // vertex of the grid, which would make the limit above far too generous.
            _graphSize = size_t(std::count_if(_cachedBoundaryAdj.begin(), _cachedBoundaryAdj.end(),
                                              [](auto& neighbours) { return !neighbours.empty(); }));
            _boundaryAdjDirty = false;
        }
        _grid.smoothedDirs = RecomputeGlobalSmoothingFull(_cachedBoundaryAdj);
    }
    _smoothPendingVerts.clear();
    int end = int(std::max(before.size(), _grid.smoothedDirs.size()));
    // A missing direction counts as zero, so vertices that joined or left the seams are reported
    // along with those that moved.
    for (int vertex = 0; vertex < end; ++vertex) {
        Vector3 was = At(before, vertex, Vector3()), is = At(_grid.smoothedDirs, vertex, Vector3());
        if ((was - is).SqrLength() > 1e-10f) _changedVKeysCache.push_back(vertex);
    }
    return _changedVKeysCache;
}

// Links go both ways, and a side in the outlines of two chunks is entered once, so it doesn't
// weigh double in the average.
ShellSeams::Graph ShellSeams::BuildGraph() const {
    Graph graph(size_t(_grid.VertexCount()));
    for (auto& sides : _chunkBoundaryCache)
        for (auto [a, b] : sides) AddOnce(graph[size_t(a)], b), AddOnce(graph[size_t(b)], a);
    return graph;
}

// Normalizing keeps the vertex from sinking into the sphere. With neighbours (0.8, 0.6, 0) and
// (0.8, -0.6, 0) and a smoothing of 0.5, (1, 0, 0) moves to (0.9, 0, 0) and returns to (1, 0, 0).
// The count must not be 0.
Vector3 ShellSeams::SmoothStep(size_t count, Vector3 current, Vector3 sum) const {
    Vector3 moved = current + (sum / float(count) - current) * boundarySmoothing;
    float length = moved.Length();
    return length > 1e-8f ? moved / length : moved;
}

std::vector<Vector3> ShellSeams::RecomputeGlobalSmoothingFull(const Graph& graph) const {
    // Plain arrays of the vertices on seams, with all their neighbours in a row.
    std::vector<int> vertices, slotOf(graph.size(), -1), neighbours;
    // Where each slot's neighbours end and the next slot's begin: vertices with 2 and 3 neighbours
    // give 2 and 5.
    std::vector<size_t> ends;
    for (size_t vertex = 0; vertex < graph.size(); ++vertex)
        if (!graph[vertex].empty()) slotOf[vertex] = int(vertices.size()), vertices.push_back(int(vertex));
    std::vector<Vector3> current, next(vertices.size());
    // Needs all slots assigned first, since a neighbour can have a higher number than the vertex.
    // Each neighbour has a slot because links go both ways.
    for (int vertex : vertices) {
        current.push_back(_grid.RawDir(vertex));
        for (int neighbour : graph[size_t(vertex)]) neighbours.push_back(slotOf[size_t(neighbour)]);
        ends.push_back(neighbours.size());
    }
    for (int i = 0; i < boundarySmoothIterations; ++i) {
        size_t begin = 0;
        for (size_t slot = 0; slot < vertices.size(); begin = ends[slot++]) {
            Vector3 sum;
            for (size_t k = begin; k < ends[slot]; ++k) sum += current[size_t(neighbours[k])];
            next[slot] = SmoothStep(ends[slot] - begin, current[slot], sum);
        }
        // Each iteration reads only the results of the one before, so the order of the vertices
        // doesn't matter.
        current.swap(next);
    }
    // Vertices off the seams keep a zero vector, which stands for no smoothed direction.
    std::vector<Vector3> smoothed(vertices.empty() ? 0 : graph.size());
    for (size_t slot = 0; slot < vertices.size(); ++slot) smoothed[size_t(vertices[slot])] = current[slot];
    return smoothed;
}

// Reports a vertex only if it moved by more than about 0.00001, but stores the new direction in
// any case. A zero direction takes the vertex out of the smoothed ones.
void ShellSeams::Store(int vertex, Vector3 direction) {
    Vector3& stored = At(_grid.smoothedDirs, vertex);
    if ((stored - direction).SqrLength() > 1e-10f) _changedVKeysCache.push_back(vertex);
    stored = direction;
}

// No vertex affects another that is more steps away than there are iterations. So only those near a change are
// recomputed, starting from as wide a ring around them.
void ShellSeams::SmoothIncrementally() {
    std::vector<int> affected = UpdateBoundaryAdjacency(_smoothPendingVerts);
    _smoothPendingVerts.clear();

    std::vector<int> region;
    LongKeyMap placeOf; // in the region, by vertex
    auto add = [&](int vertex) {
        int& place = placeOf[uint64_t(vertex)];
        if (place >= 0) return;
        place = int(region.size());
        region.push_back(vertex);
    };
    // A vertex without neighbours has left the seams and loses its smoothed direction. The others
    // are the start of the region.
    for (int vertex : affected) {
        if (_cachedBoundaryAdj[size_t(vertex)].empty())
            Store(vertex, {});
        else
            add(vertex);
    }
    size_t stored = 0; // how many are near enough to a change
    // Adds one ring of neighbours per step. With 3 iterations the region reaches 6 steps out, and
    // the vertices up to 3 steps away are stored.
    for (int step = 0, from = 0; step <= 2 * boundarySmoothIterations; ++step) {
        int end = int(region.size());
        if (step == boundarySmoothIterations) stored = size_t(end);
        if (step == 2 * boundarySmoothIterations) break;
        for (; from < end; ++from)
            for (int neighbour : _cachedBoundaryAdj[size_t(region[size_t(from)])]) add(neighbour);
    }

    std::vector<Vector3> current, next(region.size());
    for (int vertex : region) current.push_back(_grid.RawDir(vertex));
    for (int i = 0; i < boundarySmoothIterations; ++i) {
        for (size_t k = 0; k < region.size(); ++k) {
            auto& neighbours = _cachedBoundaryAdj[size_t(region[k])];
            Vector3 sum;
            for (int neighbour : neighbours) {
                int place = placeOf.Find(uint64_t(neighbour));
                // Beyond the region the raw direction stands in, which is exact in the first
                // iteration. After that the error moves inwards one step at a time: with 3
                // iterations it gets to the vertices 5 steps away, short of those stored.
                sum += place >= 0 ? current[size_t(place)] : _grid.RawDir(neighbour);
            }
            next[k] = SmoothStep(neighbours.size(), current[k], sum);
        }
        current.swap(next);
    }
    // The region is in order of distance, so its first entries are the ones near enough.
    for (size_t k = 0; k < stored; ++k) Store(region[k], current[k]);
}

// Brings the links of these vertices in line with the current outlines, and returns the ends of
// all links that changed. The vertices must be unique, as each has one place in `wanted`.
std::vector<int> ShellSeams::UpdateBoundaryAdjacency(std::span<const int> vertices) {
    Graph& graph = _cachedBoundaryAdj;
    if (graph.size() < size_t(_grid.VertexCount())) graph.resize(size_t(_grid.VertexCount()));
    auto link = [&](int from, int to) {
        if (graph[size_t(from)].empty()) ++_graphSize;
        AddOnce(graph[size_t(from)], to);
    };
    auto unlink = [&](int from, int to) {
        std::erase(graph[size_t(from)], to);
        if (graph[size_t(from)].empty()) --_graphSize;
    };

    // Which vertices each of these chunks connects.
    std::vector<int> affected, chunks;
    for (int vertex : vertices)
        for (int chunk : ChunksAlong(vertex)) chunks.push_back(chunk);
    MakeUnique(chunks);
    LongKeyMap placeOf;
    Graph wanted(vertices.size());
    for (size_t i = 0; i < vertices.size(); ++i) placeOf[uint64_t(vertices[i])] = int(i);
    for (int chunk : chunks) {
        // A chunk can be listed at a vertex its outline has left. That does no harm, because only
        // its current sides are read.
        for (auto [a, b] : BoundaryOf(chunk)) {
            int placeA = placeOf.Find(uint64_t(a)), placeB = placeOf.Find(uint64_t(b));
            if (placeA >= 0) AddOnce(wanted[size_t(placeA)], b);
            if (placeB >= 0) AddOnce(wanted[size_t(placeB)], a);
        }
    }
    for (size_t i = 0; i < vertices.size(); ++i) {
        int vertex = vertices[i];
        // A copy, because linking and unlinking edit the graph's own list during these loops.
        std::vector<int> old = graph[size_t(vertex)];
        size_t changes = 0;
        for (int neighbour : old) {
            if (Contains(wanted[i], neighbour)) continue;
            unlink(vertex, neighbour), unlink(neighbour, vertex);
            affected.push_back(neighbour), ++changes;
        }
        for (int neighbour : wanted[i]) {
            if (Contains(old, neighbour)) continue;
            link(vertex, neighbour), link(neighbour, vertex);
            affected.push_back(neighbour), ++changes;
        }
        if (changes > 0) affected.push_back(vertex);
    }
    MakeUnique(affected);
    return affected;
}

// Changes nothing. The comparison makes sense once the queued changes have been smoothed.
std::string ShellSeams::VerifyIncrementalSmoothing() const {
    Graph graph = BuildGraph();
    std::vector<Vector3> fresh = RecomputeGlobalSmoothingFull(graph);
    int mismatches = 0, missing = 0, extra = 0, count = 0;
    float worst = 0;
    for (int vertex = 0; vertex < int(graph.size()); ++vertex) {
        std::vector<int> a = graph[size_t(vertex)], b = At(_cachedBoundaryAdj, vertex, s_none);
        // The order of neighbours depends on the history of changes, so both copies are sorted
        // before they are compared.
        MakeUnique(a), MakeUnique(b);
        mismatches += a != b;
        Vector3 is = At(_grid.smoothedDirs, vertex, Vector3()), should = At(fresh, vertex, Vector3());
        bool has = is != Vector3(), needs = should != Vector3();
        missing += needs && !has, extra += has && !needs, count += needs;
        // For unit vectors this close together, the distance is practically the angle in radians.
        if (has && needs) worst = Max(worst, (is - should).Length() * RadToDeg);
    }
    bool well = mismatches + missing + extra == 0 && worst < 0.001f;
    return fmt::format("[EggPerf] Smoothing verify {}: graph mismatches {}, missing {}, extra {}, max error "
                       "{:.3g}° over {} seam verts",
                       well ? "OK" : "MISMATCH", mismatches, missing, extra, worst, count);
}
