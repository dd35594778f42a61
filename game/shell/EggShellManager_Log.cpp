/*
 * Keeps the shell's history as a list of splits, peels and peel progress from which the shell can
 * be rebuilt. Saves take a compacted copy of it along with the scars. A replay feeds the entries
 * back one by one with logging and effects off, either within one call or spread over frames with
 * the meshes built at the end. Entries must stay in order, since later ones name chunks that
 * earlier ones made.
 */
#include "engine/base/Log.h"
#include "engine/objects/FrameBudget.h"
#include "game/shell/EggShellManager.h"

#include <algorithm>

void EggShellManager::AppendOp(const EggShellChunk& chunk, ShellOp op) {
    // Call this while the chunk still has its cells: a first cell of 12 is stored as 13, and 0
    // marks a chunk without any.
    op.seq = int(_operationLog.size());
    op.chunkId = chunk.ChunkId();
    op.anchorCellPlusOne = chunk.CellIds().empty() ? 0 : chunk.CellIds()[0] + 1;
    _operationLog.push_back(op);
}

EggShellSaveData EggShellManager::GetSaveData() const { return CaptureSaveData()(); }

// The log and scars are copied now, and the returned function works only on that copy, so the
// shell may change before it runs. It moves the data out, so call it once.
std::function<EggShellSaveData()> EggShellManager::CaptureSaveData() const {
    EggShellSaveData data{_operationLog, {}, {}};
    GetScars(data.scarCells, data.scarLevels);
    return [data = std::move(data)]() mutable {
        data.operations = CompactOperations(data.operations);
        return std::move(data);
    };
}

// The progress of a peel no longer matters once the chunk is off.
std::vector<ShellOp> EggShellManager::CompactOperations(const std::vector<ShellOp>& log) {
    // Takes two passes, because a peel comes after its progress in the log. Split 5, progress 8,
    // progress 9, peel 8 becomes split 5, progress 9, peel 8, numbered 0 to 2.
    OrderedSet<int> peeled;
    for (const ShellOp& op : log)
        if (op.isPeel) peeled.Add(op.chunkId);
    std::vector<ShellOp> compact;
    for (ShellOp op : log) {
        if (!op.isPeel && !op.IsSplit() && peeled.Contains(op.chunkId)) continue;
        op.seq = int(compact.size());
        compact.push_back(op);
    }
    return compact;
}

void EggShellManager::ReplayOperation(const ShellOp& op) {
    // Ids are used as they stand, since a full replay makes the same chunks in the same order.
    // HealAsync leaves entries out and therefore rewrites the ids first.
    if (op.IsSplit()) return NetworkRequestSplit(op.chunkId, op.threshold);
    FlushPendingRelease();
    if (op.isPeel)
        ReplayPeel(op.chunkId);
    else if (EggShellChunk* chunk = PeelableChunk(op.chunkId))
        chunk->AddPeelProgress(op.peelStrength);
}

Routine EggShellManager::ReplayOperationsAsync(std::vector<ShellOp> operations, int budgetMs,
                                               Progress onProgress) {
    // Set before the first operation, otherwise RequestSplit would append to the very log that the
    // loop walks through.
    _isReplaying = SuppressEffects = true;
    _operationLog = std::move(operations);
    FrameBudget budget(budgetMs);
    for (size_t i = 0; i < _operationLog.size(); ++i) {
        ReplayOperation(_operationLog[i]);
        if (!budget.IsUsedUp()) continue;
        if (onProgress) onProgress(float(i + 1) / float(_operationLog.size()));
        co_await NextFrame{};
        budget.Restart();
    }
    co_await SettleAfterReplay(budgetMs);
    if (onProgress) onProgress(1);
    EndReplay();
}

void EggShellManager::ReplayOperations(std::vector<ShellOp> operations) {
    _isReplaying = SuppressEffects = true;
    _operationLog = std::move(operations);
    for (const ShellOp& op : _operationLog) ReplayOperation(op);
    EndReplay();
}

void EggShellManager::EndReplay() {
    _isReplaying = SuppressEffects = false;
    IsReplayComplete = true;
}

// Meshes have been waiting for the end of the replay.
Routine EggShellManager::SettleAfterReplay(int budgetMs) {
    if (!_deferReplayRebuilds) co_return;
    constexpr size_t Together = 64; // enough to keep all workers busy
    FrameBudget budget(budgetMs);
    // The flush brings the last released chunks into the list of loose ones. Smoothing comes
    // before building, so the meshes get the final seams, and the dirty marks can go because every
    // chunk is built below.
    FlushPendingRelease();
    SmoothSeams();
    _dirtyChunks.Clear();
    std::vector<Ref<EggShellChunk>> waiting;
    for (auto* chunks : {&_activeChunks, &_peelableChunks})
        for (auto& [id, chunk] : *chunks) waiting.push_back(chunk);
    while (!waiting.empty()) {
        std::vector<EggShellChunk*> next;
        // A chunk can be destroyed while this waits for the next frame; its reference is then
        // empty and is skipped. 150 chunks are built as 64, 64 and 22.
        for (; !waiting.empty() && next.size() < Together; waiting.pop_back())
            if (waiting.back()) next.push_back(waiting.back().Get());
        BuildMeshes(next);
        if (!budget.IsUsedUp()) continue;
        co_await NextFrame{};
        budget.Restart();
    }
}

void EggShellManager::ResetToInitialState() {
    for (auto* chunks : {&_activeChunks, &_peelableChunks, &_replayedPeels}) {
        for (auto& [id, chunk] : *chunks)
            if (chunk) Destroy(chunk->gameObject);
        chunks->Clear();
    }
    for (auto& chunk : _pendingRelease)
        if (chunk) Destroy(chunk->gameObject);
    _pendingRelease.clear(), _deferredColliderBakes.clear(), _pendingSeamEdges.clear();
    _dirtyChunks.Clear(), _buckets.Clear(), _seams.Clear();
    _cellToChunkId.clear(), _operationLog.clear();
    // Counting starts over, so that a replayed log meets the ids it was recorded with.
    _nextChunkId = 0;
    _isReplaying = SuppressEffects = IsReplayComplete = false;
    CreateInitialChunks();
    _grid.RebuildVertexScars();
}
