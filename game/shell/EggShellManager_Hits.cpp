/*
 * Turns a hit on a chunk into a split or, if the chunk is no larger than the threshold, a release.
 * A split takes the chunk's cells off the map, refines them if there are too few, fits the
 * neighbours' borders to them and deals them out to new chunks. A release queues the chunk in
 * _pendingRelease and also lets go of neighbours that touch nothing else. Replays take the same
 * path as live hits but log nothing, so the outcome has to follow from the order of operations
 * alone.
 */
#include "engine/base/Log.h"
#include "engine/objects/Time.h"
#include "game/notices/Tips.h"
#include "game/shell/EggEffectsManager.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/EggShellSync.h"
#include "game/terrain/EggMeshGenerator.h"

#include <algorithm>

static PeerLocal<Event<float>> s_released;
Event<float>& EggShellManager::ChunkReleased() { return *s_released; }

// A chunk without any scar is breakable even if _unbreakableScar is 0, and so is a null chunk.
bool EggShellManager::IsUnbreakable(const EggShellChunk* chunk) const {
    if (!chunk) return false;
    float scar = _grid.ChunkScar01(chunk->CellIds());
    return scar > 0 && scar >= _unbreakableScar;
}

int EggShellManager::HitsToBreak(const EggShellChunk& chunk) const {
    float scar = Clamp01(_grid.ChunkScar01(chunk.CellIds()));
    // Rises evenly from 1 hit without a scar to _scarHitsToBreak at a full one: with 5, a scar of
    // 0.5 needs 1 + 4 * 0.5 = 3. The lower bound holds if the setting is below 1.
    return std::max(RoundToInt(1 + (_scarHitsToBreak - 1) * scar), 1);
}

bool EggShellManager::ServerAbsorbHit(int chunkId) {
    EggShellChunk* chunk = ActiveChunk(chunkId);
    // A missing chunk counts as needing one hit, so the condition below stops before it uses the
    // null pointer.
    int hits = chunk ? HitsToBreak(*chunk) : 1;
    return hits > 1 && chunk->AbsorbHit(hits);
}

void EggShellManager::NetworkRequestSplit(int chunkId, float threshold) {
    if (EggShellChunk* chunk = ActiveChunk(chunkId)) RequestSplit(*chunk, threshold);
}

void EggShellManager::RequestSplit(EggShellChunk& chunk, float threshold) {
    constexpr int MostCells = 1'000'000; // far more than any crew makes, but a host can send anything
    // Logged before the cut, because AppendOp reads the id and cells of a chunk that SplitChunk
    // destroys.
    if (!_isReplaying) AppendOp(chunk, {.threshold = threshold});
    // With a threshold of 0.5, an area of 0.4 comes loose whole and one of 0.6 is split. Once the
    // grid is over its limit everything is released instead, since splitting could add more cells.
    if (threshold >= chunk.ApproximateArea() || _grid.CellCount() > MostCells) return ReleaseChunk(chunk);
    if (PlaysEffects()) _effects->EmitOnFaces(GetChunkFaceQuads(chunk.CellIds()), chunk.ApproximateArea());
    SplitChunk(chunk);
}

// From now on its cells belong to no chunk.
void EggShellManager::DetachChunk(EggShellChunk& chunk) {
    // Takes the chunk out of the buckets, the active list and the cell map together, so that they
    // agree. The chunk keeps its own cells, which a release still needs. The seams go on naming
    // it, which is why code that reads ChunksAt asks HasChunk.
    _smoothDirty = true;
    _buckets.RemoveChunkFromBucket(chunk.ChunkId());
    _activeChunks.Erase(chunk.ChunkId());
    MapCells(chunk.CellIds(), -1);
}

void EggShellManager::SplitChunk(EggShellChunk& chunk) {
    // A copy, since the chunk and its list are destroyed before the cells are dealt out.
    std::vector<int> cells = chunk.CellIds();
    int depth = chunk.SplitDepth();
    DetachChunk(chunk);
    Destroy(chunk.gameObject);

    // Refines the cells until there are enough for all children.
    int children = std::min(_splitChildCount, int(cells.size())), passes = 0;
    // Each pass makes four cells out of one. For 4 children with at least 12 cells each, 10 cells
    // become 40, which is below 48, and then 160. _maxSubdivisions ends this even if there are
    // still too few.
    for (; int(cells.size()) < children * _minCellsPerChild && passes < _maxSubdivisions; ++passes)
        cells = _grid.SubdivideCells(cells);
    // Without a pass no side has got a new vertex, so the neighbours still fit and need neither
    // refining nor new meshes.
    if (passes > 0) StitchNeighborBorders(cells);

    // A seed that was moved may end up with no cells, and then no chunk is made for it. The
    // children's depth is what HealAsync compares with maxSplitDepth.
    for (auto& part : _grid.AssignCellsToSeeds(PickSubSeeds(cells, children), cells))
        if (!part.empty()) CreateChunk(std::move(part), depth + 1);
    if (passes > 0) RebuildAdjacentChunkMeshes(cells);
    // Comes after the children are created, because it reads their ids from the cell map.
    if (PlaysEffects()) DeferNewChunkSeams(cells);
}

// Cells as far apart as possible, each moved a little.
std::vector<Vector3> EggShellManager::PickSubSeeds(std::span<const int> cells, int count) const {
    if (cells.empty()) return {};
    std::vector<Vector3> seeds{_grid.Cell(cells[0]).sphereCentroid};
    std::vector<float> nearest(cells.size(), 1e30f); // squared, from each cell to the seeds; -1: a seed
    nearest[0] = -1;
    // Each round adds the cell that is farthest from its nearest seed. Comparing with the newest
    // seed is enough, because the minimum over the earlier ones is kept: places 0, 1 and 5 on a
    // line are picked as 0, 5, 1.
    while (int(seeds.size()) < std::min(count, int(cells.size()))) {
        size_t farthest = 0;
        for (size_t i = 0; i < cells.size(); ++i) {
            float distance = (_grid.Cell(cells[i]).sphereCentroid - seeds.back()).SqrLength();
            nearest[i] = Min(nearest[i], distance);
            if (nearest[i] > nearest[farthest]) farthest = i;
        }
        // Below any squared distance, and Min keeps it there, so no cell is picked twice.
        nearest[farthest] = -1;
        seeds.push_back(_grid.Cell(cells[farthest]).sphereCentroid);
    }
    if (seeds.size() < 2 || _seedPerturbation <= 0) return seeds;

    float spacing = 0; // the mean distance from each seed to its nearest neighbour
    for (size_t i = 0; i < seeds.size(); ++i) {
        float distance = 1e30f;
        for (size_t j = 0; j < seeds.size(); ++j)
            if (i != j) distance = Min(distance, Distance(seeds[i], seeds[j]));
        spacing += distance;
    }
    spacing /= float(seeds.size());
    // The shift follows the spacing, so small chunks get small shifts: a spacing of 0.2 and a
    // perturbation of 0.5 give 0.025.
    for (Vector3& seed : seeds)
        seed = _grid.DisplaceDirection(seed, spacing * _seedPerturbation * 0.25f, _subdivisionNoiseFreq,
                                       421.6f, 587.9f);
    return seeds;
}

// Finer cells have vertices in the middle of the sides they share with neighbours, so the cells there are refined too.
void EggShellManager::StitchNeighborBorders(std::span<const int> cells) {
    thread_local LongKeyMap border; // its vertices
    border.Clear();
    std::vector<int> candidates;
    for (int cell : cells) {
        for (int corner : _grid.Cell(cell).Corners()) {
            // A new entry reads as negative, so a vertex shared by several cells is looked up only
            // once.
            int& known = border[uint64_t(corner)];
            if (known >= 0) continue;
            known = 1;
            for (int chunk : _seams.ChunksAt(corner))
                if (HasChunk(chunk) &&
                    std::find(candidates.begin(), candidates.end(), chunk) == candidates.end())
                    candidates.push_back(chunk);
        }
    }
    auto isBorder = [&](int vertex) { return border.Find(uint64_t(vertex)) >= 0; };
    // A side matters only if the grid already has a vertex in its middle, and that vertex or one
    // of the ends is on the border. A side that was never halved can stay one edge.
    auto isBorderCell = [&](int cell) {
        auto ring = _grid.Cell(cell).Ring();
        for (size_t i = 0; i < 4; ++i) {
            int a = ring[i], b = ring[(i + 1) % 4], middle = _grid.Midpoint(a, b);
            if (middle >= 0 && (isBorder(middle) || isBorder(a) || isBorder(b))) return true;
        }
        return false;
    };
    // Every chunk's border cells are found before the first is refined, because refining adds
    // middle vertices and would change the answer for the chunks that follow.
    std::vector<std::pair<int, std::vector<int>>> found;
    for (int id : candidates) {
        std::vector<int> borderCells;
        for (int cell : ActiveChunk(id)->CellIds())
            if (isBorderCell(cell)) borderCells.push_back(cell);
        if (!borderCells.empty()) found.emplace_back(id, std::move(borderCells));
    }
    for (auto& [id, borderCells] : found) SubdivideNeighborBorder(*ActiveChunk(id), borderCells);
}

void EggShellManager::SubdivideNeighborBorder(EggShellChunk& chunk, std::span<const int> borderCells) {
    std::vector<int> cells;
    size_t next = 0; // both lists have the same order
    for (int cell : chunk.CellIds()) {
        // One walk through both lists is enough: with cells 4, 7, 9 and border cells 7, 9, cell 4
        // is kept and the others leave the map, as their children take their place.
        if (next < borderCells.size() && borderCells[next] == cell)
            _cellToChunkId[size_t(cell)] = -1, ++next;
        else
            cells.push_back(cell);
    }
    std::vector<int> finer = _grid.SubdivideCells(borderCells);
    cells.insert(cells.end(), finer.begin(), finer.end());
    MapCells(cells, chunk.ChunkId());
    float area = Mesher().ComputeChunkArea(cells);
    // The id and depth stay the same, so later log entries still find this chunk; only its cells
    // and area are new.
    chunk.Init(this, chunk.ChunkId(), std::move(cells), area, chunk.SplitDepth());
    Register(chunk);
}

// Only marks the chunks as dirty; their meshes are built later, together with others.
void EggShellManager::RebuildAdjacentChunkMeshes(std::span<const int> cells) {
    for (int cell : cells)
        for (int corner : _grid.Cell(cell).Corners())
            for (int chunk : _seams.ChunksAt(corner))
                if (HasChunk(chunk)) _dirtyChunks.Add(chunk);
}

void EggShellManager::DeferNewChunkSeams(std::span<const int> cells) {
    OrderedSet<int> chunks;
    for (int cell : cells) chunks.Add(_cellToChunkId[size_t(cell)]);
    LongKeyMap seen;
    for (int chunk : chunks) {
        for (auto [a, b] : _seams.BoundaryOf(chunk)) {
            // Lets each key through once, so that an edge on the boundary of two new chunks isn't
            // queued twice.
            int& known = seen[PackEdgeKey(a, b)];
            if (known < 0) _pendingSeamEdges.push_back({a, b});
            known = 1;
        }
    }
}

void EggShellManager::ReleaseChunk(EggShellChunk& chunk) {
    const std::vector<int>& cells = chunk.CellIds();
    if (PlaysEffects()) {
        EnsureMesh(chunk);
        _effects->EmitPeelable(GetChunkFaceQuads(cells), chunk.ApproximateArea(), chunk.WorldCenter());
    }
    constexpr double PeelTipWindow = 3;
    if (!SuppressEffects && !_isReplaying &&
        Time::Unscaled() - EggShellSync::LocalHitRequestTime() < PeelTipWindow)
        Tips::Show("Tip_PeelableShell");
    // A replay repeats earlier releases, so listeners hear only of new ones.
    if (!_isReplaying) ChunkReleased().Raise(chunk.ApproximateArea());

    // Its cells in a form that another grid can find, for when it is a pickup.
    std::vector<int> keys, paths;
    for (int cell : cells) {
        auto path = _grid.TryEncodeCell(cell);
        if (!path) break;
        keys.push_back(path->key), paths.push_back(path->path);
    }
    // A cell that can't be encoded ends the loop early and leaves the lists shorter than the
    // cells. The chunk is still released, but without a description that has gaps.
    if (keys.size() == cells.size())
        chunk.SetDetachedGeometry(std::move(keys), std::move(paths), _grid.ChunkScar01(cells));
    else
        LogError("[EggShellManager] can't describe geometry of chunk {} on release", chunk.ChunkId());

    std::vector<int> neighbours = GetShellNeighborChunkIds(chunk.ChunkId(), cells);
    DetachChunk(chunk);
    // Until FlushPendingRelease runs, the chunk is neither active nor peelable, so code that looks
    // for loose chunks has to flush first.
    _pendingRelease.push_back(chunk);
    CascadeIsolatedChunks(neighbours);
}

// All chunks that ever touched these cells, by id.
std::vector<int> EggShellManager::GetShellNeighborChunkIds(int chunkId, std::span<const int> cells) const {
    std::vector<int> ids;
    for (int cell : cells)
        for (int corner : _grid.Cell(cell).Corners())
            for (int chunk : _seams.ChunksAt(corner))
                if (chunk != chunkId) ids.push_back(chunk);
    // Sorting lets unique remove all repeats, and also fixes the order in which the cascade lets
    // chunks go.
    std::sort(ids.begin(), ids.end());
    ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
    return ids;
}

// Pieces that nothing holds come loose as well. Chunks that are gone still count as holding, so only a chunk that never
// had a neighbour is isolated. Saved logs depend on this.
void EggShellManager::CascadeIsolatedChunks(std::span<const int> ids) {
    for (int id : ids) {
        EggShellChunk* chunk = ActiveChunk(id);
        if (!chunk || ChunkHasShellNeighbors(*chunk)) continue;
        // Needs no log entry of its own, since replaying the release that led here lets the same
        // chunks go again.
        DetachChunk(*chunk);
        _pendingRelease.push_back(*chunk);
    }
}

bool EggShellManager::ChunkHasShellNeighbors(const EggShellChunk& chunk) const {
    for (int cell : chunk.CellIds())
        for (int corner : _grid.Cell(cell).Corners())
            if (_seams.IsSharedVertex(corner)) return true;
    return false;
}

std::vector<std::array<Vector3, 4>> EggShellManager::GetChunkFaceQuads(std::span<const int> cells) const {
    // The points are in the egg's own space; CellInSpheres has to transform such points before it
    // compares them with world positions.
    std::vector<std::array<Vector3, 4>> quads;
    for (int cell : cells) {
        auto& quad = quads.emplace_back();
        for (size_t i = 0; i < 4; ++i)
            quad[i] = _egg->GetOuterPoint(_grid.ResolveDir(_grid.Cell(cell).Corners()[i]));
    }
    return quads;
}
