/*
 * Undoes shell damage by resetting the shell and playing its operation log again without the
 * operations that heal. Before the reset, the openings about to close are recorded as scars on the
 * base cells; after the replay, protected spheres are cut open again with newly logged operations.
 * Scars fade a step with each softening and are exchanged with save data as whole numbers. The
 * order matters, since both the anchors and the scars are read from the damaged shell.
 */
#include "engine/base/Log.h"
#include "engine/objects/FrameBudget.h"
#include "game/shell/EggShellManager.h"
#include "game/terrain/EggMeshGenerator.h"

#include <algorithm>

namespace {
// Levels are kept as whole thousandths, so GetScars can write them as integers and ApplyScars gets
// the same level back: 0.3337 snaps to 334 / 1000 = 0.334.
constexpr float ScarSteps = 1000;
float SnapScar(float level) { return Clamp01(Round(level * ScarSteps) / ScarSteps); }
}

// Replays the log without the damage that heals. Leaving operations out shifts the ids of chunks and cells, so each
// remaining one finds its chunk by its former place.
Routine EggShellManager::HealAsync(std::optional<Spheres> healSpheres, int maxSplitDepth, Spheres protect,
                                   int budgetMs, Progress onProgress) {
    co_await Until{[this] { return _initialized; }};
    // A copy, because ResetToInitialState clears the log and the operations that stay are appended
    // to the new one.
    std::vector<ShellOp> ops = _operationLog;
    std::vector<std::optional<ShellGrid::Path>> anchors;
    for (const ShellOp& op : ops) {
        // Anchors are stored plus one, so 13 means cell 12 and 0 means none, in which case
        // TryResolveOp goes by the chunk id. An anchor outside the grid gets no path, and its
        // operation is dropped.
        bool isCell = op.anchorCellPlusOne > 0 && op.anchorCellPlusOne <= _grid.CellCount();
        anchors.push_back(isCell ? _grid.TryEncodeCell(op.anchorCellPlusOne - 1) : std::nullopt);
    }
    // Must come before the reset, which clears the cell map that tells where the shell is open.
    SealScars(healSpheres, protect);
    ResetToInitialState();
    // Set after the reset, because the reset turns both flags off. While they are on, RequestSplit
    // logs nothing, so the loop logs what it keeps.
    _isReplaying = SuppressEffects = true;

    FrameBudget budget(budgetMs);
    for (size_t i = 0; i < ops.size(); ++i) {
        // Peels and peel progress look for their chunk among the peelable ones, and a released
        // chunk only gets there with a flush.
        if (!ops[i].IsSplit()) FlushPendingRelease();
        if (EggShellChunk* chunk = TryResolveOp(ops[i], anchors[i])) {
            bool inRegion = !healSpheres || CellsInSpheres(chunk->CellIds(), *healSpheres) > 0;
            // One cell in a sphere puts the whole chunk in the region. There, operations on loose
            // chunks and on chunks that are deep enough are left out: with maxSplitDepth 2, splits
            // at depth 0 and 1 stay and those at depth 2 go.
            bool heals = inRegion && (chunk->CanBePeeled() || chunk->SplitDepth() >= maxSplitDepth);
            if (!heals) {
                // AppendOp puts the new chunk id, anchor and log position in place of the old
                // ones. The replay gets a copy of that entry, since a reference into the vector
                // would dangle if the log grew.
                AppendOp(*chunk, ops[i]);
                ReplayOperation(ShellOp(_operationLog.back()));
            }
        }
        if (!budget.IsUsedUp()) continue;
        if (onProgress) onProgress(float(i + 1) / float(ops.size()));
        co_await NextFrame{};
        budget.Restart();
    }
    // Runs while the replay flags are still on, because it logs its own cuts and RequestSplit
    // would log them a second time.
    ReopenProtectedSpheres(protect);
    DestroyUnclaimedPeels(); // their pickups already have their pieces
    co_await SettleAfterReplay(budgetMs);
    if (onProgress) onProgress(1);
    EndReplay();
    LogInfo("[EggShellManager] healed {}to split depth {}, {} ops in, {} kept",
            healSpheres ? fmt::format("{} regions ", healSpheres->size()) : "whole shell ", maxSplitDepth,
            ops.size(), _operationLog.size());
}

// A split needs a chunk of the shell, a peel needs a loose one.
EggShellChunk* EggShellManager::TryResolveOp(const ShellOp& op,
                                             const std::optional<ShellGrid::Path>& anchor) const {
    bool needsLoose = !op.IsSplit();
    if (op.anchorCellPlusOne == 0) return needsLoose ? PeelableChunk(op.chunkId) : ActiveChunk(op.chunkId);
    if (!anchor) return nullptr;
    // The cell may have been subdivided since, and then only its descendants belong to chunks.
    // Following the first child leads down to a leaf.
    int cell = _grid.FindCell(*anchor);
    while (_grid.HasChildren(cell)) cell = _grid.Child(cell, 0);
    if (!needsLoose) return ActiveChunk(_cellToChunkId[size_t(cell)]);
    // DetachChunk has taken the cells of loose chunks out of the map, so their own lists have to
    // be searched.
    for (auto& [id, chunk] : _peelableChunks)
        if (auto& cells = chunk->CellIds(); std::find(cells.begin(), cells.end(), cell) != cells.end())
            return chunk.Get();
    return nullptr;
}

// Cuts away again what grew back around players and spikes, as if with a saw: pieces that are only partly inside are
// split first.
void EggShellManager::ReopenProtectedSpheres(const Spheres& protect) {
    constexpr int MaxReopenPasses = 3;
    constexpr float ReopenMinChunkArea = 0.25f;
    if (protect.empty()) return;
    int cuts = 0;
    // Passes 0 to 2 may split; the last one only cuts, so that the pieces of the third split are
    // judged too.
    for (int pass = 0; pass <= MaxReopenPasses; ++pass) {
        std::vector<int> ids, toCut, toSplit;
        CollectActiveChunkIds(ids);
        std::sort(ids.begin(), ids.end());
        for (int id : ids) {
            const EggShellChunk& chunk = *ActiveChunk(id);
            int inside = CellsInSpheres(chunk.CellIds(), protect), all = int(chunk.CellIds().size());
            if (inside == 0) continue;
            // A piece that is too small to split, or comes too late, goes if at least half of it
            // is inside: of 10 cells, 5 are enough and 4 are not.
            if (inside < all && chunk.ApproximateArea() > ReopenMinChunkArea && pass < MaxReopenPasses)
                toSplit.push_back(id);
            else if (inside * 2 >= all)
                toCut.push_back(id);
        }
        for (int id : toCut) {
            // An earlier cut can have let this chunk go as an isolated one.
            if (!HasChunk(id)) continue;
            RemoveChunkForReopen(id);
            ++cuts;
        }
        if (toSplit.empty()) break;
        for (int id : toSplit)
            if (EggShellChunk* chunk = ActiveChunk(id)) {
                AppendOp(*chunk, {});
                RequestSplit(*chunk, 0);
            }
    }
    if (cuts > 0)
        LogInfo("[EggShellManager] spikes held {} spheres open, cut {} chunks", protect.size(), cuts);
}

// Releases and peels an active chunk without making a pickup, and logs both steps so that a replay
// leaves the same hole. The flush puts the chunk among the peelable ones, from where it is erased;
// it is destroyed last because AppendOp still reads its cells.
void EggShellManager::RemoveChunkForReopen(int chunkId) {
    constexpr float ReopenReleaseThreshold = 1e9f; // whatever its size
    EggShellChunk& chunk = *ActiveChunk(chunkId);
    AppendOp(chunk, {.threshold = ReopenReleaseThreshold});
    RequestSplit(chunk, ReopenReleaseThreshold);
    FlushPendingRelease();
    AppendOp(chunk, {.isPeel = true});
    _peelableChunks.Erase(chunkId);
    Destroy(chunk.gameObject);
}

// Tests the cell's centre on the outer surface, in world space, against xyz as the centre and w as
// the radius, edge included. An empty list contains nothing, whereas HealAsync without healSpheres
// heals everywhere.
bool EggShellManager::CellInSpheres(int cell, const Spheres& spheres) const {
    if (spheres.empty()) return false;
    Vector3 place = _egg->transform.ToWorldPoint(_egg->GetOuterPoint(_grid.Cell(cell).sphereCentroid));
    return std::any_of(spheres.begin(), spheres.end(), [&](const Vector4& sphere) {
        return (place - sphere.Xyz()).SqrLength() <= sphere.w * sphere.w;
    });
}

int EggShellManager::CellsInSpheres(std::span<const int> cells, const Spheres& spheres) const {
    return int(
        std::count_if(cells.begin(), cells.end(), [&](int cell) { return CellInSpheres(cell, spheres); }));
}

// How much of a cell is open.
float EggShellManager::CellOpenness(int cell) const {
    // A cell with a chunk is closed and a leaf without one is open; otherwise the four children
    // are averaged. One open child, one half open and two closed give (1 + 0.5 + 0 + 0) / 4 =
    // 0.375.
    if (_cellToChunkId[size_t(cell)] >= 0) return 0;
    if (!_grid.HasChildren(cell)) return 1;
    float sum = 0;
    for (int i = 0; i < 4; ++i) sum += CellOpenness(_grid.Child(cell, i));
    return sum / 4;
}

void EggShellManager::SealScars(const std::optional<Spheres>& healSpheres, const Spheres& protect) {
    _grid.scars.resize(size_t(_grid.BaseCellCount()));
    int sealed = 0;
    for (int cell = 0; cell < _grid.BaseCellCount(); ++cell) {
        float openness = CellOpenness(cell);
        if (openness <= 0 || (healSpheres && !CellInSpheres(cell, *healSpheres)) ||
            CellInSpheres(cell, protect))
            continue;
        float& scar = _grid.scars[size_t(cell)];
        // Scars don't add up, the greater one counts: an old 0.6 stays 0.6 when the openness is
        // 0.375.
        scar = SnapScar(Max(scar, openness));
        ++sealed;
    }
    _grid.RebuildVertexScars();
    if (sealed > 0) LogInfo("[EggShellManager] {} base cells sealed", sealed);
}

void EggShellManager::SoftenScars() {
    // With _scarDaysToNormal at 4, each call takes off 0.25, so a full scar is gone after four.
    // Values below 1 count as 1, which also prevents a division by zero.
    for (float& scar : _grid.scars) scar = SnapScar(Max(0, scar - 1 / Max(1, _scarDaysToNormal)));
    _grid.RebuildVertexScars();
    if (_grid.scars.empty()) return;
    // Brings chunks that were just released into the list that the second loop goes through.
    FlushPendingRelease();
    for (auto& [id, chunk] : _activeChunks) {
        TagSurface(*chunk);
        _dirtyChunks.Add(id); // it shows
    }
    for (auto& [id, chunk] : _peelableChunks) {
        chunk->SetPeelResistance(PeelResistanceOf(*chunk));
        _dirtyChunks.Add(id);
    }
}

void EggShellManager::GetScars(std::vector<int>& cells, std::vector<int>& levels) const {
    cells.clear(), levels.clear();
    for (size_t cell = 0; cell < _grid.scars.size(); ++cell) {
        if (_grid.scars[cell] <= 0) continue;
        cells.push_back(int(cell));
        levels.push_back(RoundToInt(_grid.scars[cell] * ScarSteps));
    }
}

void EggShellManager::ApplyScars(const std::vector<int>& cells, const std::vector<int>& levels) {
    if (_grid.BaseCellCount() == 0) LogError("[EggShellManager] ApplyScars before grid exists");
    // Replaces all scars, so cells that aren't listed end up with none. Surplus entries of the
    // longer list and ids outside the base cells are ignored, and levels are clamped: 1500 becomes
    // 1.
    _grid.scars.assign(size_t(_grid.BaseCellCount()), 0);
    for (size_t i = 0; i < std::min(cells.size(), levels.size()); ++i)
        if (cells[i] >= 0 && cells[i] < _grid.BaseCellCount())
            _grid.scars[size_t(cells[i])] = Clamp01(float(levels[i]) / ScarSteps);
    _grid.RebuildVertexScars();
}
