/*
 * Takes loose chunks off the egg. Peel progress gathers on a chunk until it is done, and then the
 * chunk leaves _peelableChunks and is handed over as a game object. A replayed peel is parked out
 * of sight in _replayedPeels instead, until it is claimed or destroyed. A piece can also be built
 * from encoded cells alone, with no chunk on this shell. AddPeelProgress, PeelChunk and ParkPeel
 * flush pending releases first, so that they find chunks released just before.
 */
#include "engine/base/Log.h"
#include "engine/physics/MeshCollider.h"
#include "engine/render/MeshRenderer.h"
#include "game/audio/HitSurfaceTag.h"
#include "game/effects/HitEffectsManager.h"
#include "game/shell/EggEffectsManager.h"
#include "game/shell/EggShellManager.h"
#include "game/terrain/EggMeshGenerator.h"

#include <stdexcept>

// A client can receive in one frame what the server did in several, so chunks that have only just come loose count as
// loose.

float EggShellManager::PeelResistanceOf(const EggShellChunk& chunk) const {
    float scar = Clamp01(_grid.ChunkScar01(chunk.CellIds()));
    // Grows with the area and evenly with the scar: an area of 0.5 gives 5 without a scar and,
    // with _scarPeelResistance at 3 and a scar of 0.5, 5 * (2 * 0.5 + 1) = 10.
    return chunk.ApproximateArea() * 10 * ((_scarPeelResistance - 1) * scar + 1);
}

bool EggShellManager::AddPeelProgress(int chunkId, float amount) {
    FlushPendingRelease();
    EggShellChunk* chunk = PeelableChunk(chunkId);
    // An infinite or undefined amount would spoil the sum for good, so it is refused before it is
    // added.
    if (!chunk || !IsFinite(amount)) return false;
    bool isDone = chunk->AddPeelProgress(amount);
    if (PlaysEffects())
        _effects->EmitPeel(GetSeamSegments(_seams.BoundaryOf(chunkId)), chunk->WorldCenter(),
                           chunk->PeelProgress() / chunk->PeelResistance());
    // The amount that finishes the peel isn't logged. The caller is told that it is done, and
    // PeelChunk then logs the peel, which makes the earlier progress needless.
    if (!isDone && !_isReplaying) AppendOp(*chunk, {.peelStrength = amount});
    return isDone;
}

void EggShellManager::SetPeelProgress(int chunkId, float progress) {
    // Sets the total instead of adding to it, and leaves no entry in the log.
    if (EggShellChunk* chunk = PeelableChunk(chunkId)) chunk->SetPeelProgress(progress);
}

EggShellManager::Peeled EggShellManager::PeelChunk(int chunkId) {
    FlushPendingRelease();
    EggShellChunk* chunk = PeelableChunk(chunkId);
    if (!chunk) return {};
    // Logged while the chunk is still in the list and has its cells, which AppendOp needs for the
    // anchor.
    if (!_isReplaying) AppendOp(*chunk, {.isPeel = true});
    Vector3 away = chunk->WorldCenter() - _egg->transform.Position();
    // Within about 0.03 units of the egg's centre the direction means nothing, so the chunk's own
    // up axis is used.
    Vector3 outward = away.SqrLength() > 0.001f ? away.Normalized() : chunk->transform.Up();
    return {TakePeelableChunk(chunkId), outward};
}

GameObject* EggShellManager::TakePeelableChunk(int chunkId) {
    EggShellChunk* chunk = PeelableChunk(chunkId);
    if (chunk && PlaysEffects())
        _effects->EmitPeelRelease(GetSeamSegments(_seams.BoundaryOf(chunkId)), chunk->WorldCenter());
    // Once erased, the chunk can't be taken a second time: another call with this id returns null.
    _peelableChunks.Erase(chunkId);
    return chunk ? &TakeOff(*chunk) : nullptr;
}

GameObject& EggShellManager::TakeOff(EggShellChunk& chunk) {
    // A chunk whose rebuild was deferred may have no mesh yet, and the bounds for removing decals
    // are read from its renderer.
    EnsureMesh(chunk);
    if (!_debugChunkColors) chunk.ShowItself(_shellMaterial);
    auto* cracks = HitEffectsManager::Instance();
    if (const auto* piece = chunk.gameObject.Get<MeshRenderer>(); piece && cracks)
        cracks->RemoveDecals(piece->WorldBounds()); // otherwise they would show on the flesh
    chunk.PrepareForPeel();
    return chunk.gameObject;
}

// Hidden until its pickup asks for it.
void EggShellManager::ReplayPeel(int chunkId) {
    EggShellChunk* chunk = PeelableChunk(chunkId);
    if (!chunk) return;
    _peelableChunks.Erase(chunkId);
    chunk->gameObject.SetActive(false);
    _replayedPeels[chunkId] = *chunk;
}

void EggShellManager::ParkPeel(int chunkId) {
    FlushPendingRelease();
    // ReplayPeel logs nothing, so a peel that is parked outside a replay gets its entry here.
    if (EggShellChunk* chunk = PeelableChunk(chunkId)) AppendOp(*chunk, {.isPeel = true});
    ReplayPeel(chunkId);
}

GameObject* EggShellManager::TakeReplayedPeel(int chunkId) {
    auto* parked = _replayedPeels.Find(chunkId);
    EggShellChunk* chunk = parked ? parked->Get() : nullptr;
    // Erased even if the chunk has been destroyed in the meantime, so no empty reference stays
    // behind.
    _replayedPeels.Erase(chunkId);
    if (!chunk) return nullptr;
    chunk->gameObject.SetActive(true);
    return &TakeOff(*chunk);
}

void EggShellManager::DestroyUnclaimedPeels(const OrderedSet<int>& keep) {
    size_t before = _replayedPeels.Size();
    for (auto& [id, chunk] : _replayedPeels) {
        // These stay parked, so TakeReplayedPeel can still hand them out later.
        if (keep.Contains(id)) continue;
        if (chunk) Destroy(chunk->gameObject);
        _replayedPeels.Erase(id);
    }
    size_t kept = _replayedPeels.Size();
    if (before > kept)
        LogInfo("[EggShellManager] destroying {} unclaimed replayed peels{}", before - kept,
                kept > 0 ? fmt::format(" ({} kept)", kept) : "");
}

EggShellManager::Segments EggShellManager::GetSeamSegments(std::span<const ShellGrid::Side> sides) const {
    Segments segments;
    for (auto [a, b] : sides)
        segments.emplace_back(_egg->GetOuterPoint(_grid.ResolveDir(a)),
                              _egg->GetOuterPoint(_grid.ResolveDir(b)));
    return segments;
}

GameObject* EggShellManager::BuildDetachedChunk(int chunkId, const std::vector<int>& keys,
                                                const std::vector<int>& paths, int splitDepth, float scar) {
    // Pieces have about a hundred cells, but a host can send anything, even large ones among such fine neighbours that
    // each has thousands of corners.
    constexpr size_t MostCells = 5000, MostCorners = 10 * MostCells;
    // Checked before the grid is touched. Each key belongs to the path at the same place, so lists
    // of different lengths can't describe cells.
    if (keys.empty() || keys.size() != paths.size() || keys.size() > MostCells) return nullptr;
    std::shared_ptr<Mesh> mesh;
    float area = 0;
    {
        // The mesh has to be finished inside this block, because the cells it is built from vanish
        // with the journal. The early return after an error cleans up the same way.
        ShellGrid::Journal journal(_grid); // removes at the end whatever the grid has grown by
        std::vector<int> cells, corners;
        try {
            for (size_t i = 0; i < keys.size(); ++i)
                cells.push_back(_grid.MaterializeCell({keys[i], paths[i]}));
            for (int cell : cells) {
                _grid.ExpandRing(cell, corners);
                // Checked after every cell, so the list can exceed the limit by no more than one
                // cell's ring.
                if (corners.size() > MostCorners) throw std::out_of_range("no piece has so many corners");
            }
        } catch (const std::out_of_range& error) {
            LogError("[EggShellManager] can't rebuild chunk {}: {}", chunkId, error.what());
            return nullptr;
        }
        ShellMesher mesher = Mesher();
        mesher.detachedScar = scar;
        area = mesher.ComputeChunkArea(cells);
        mesh = mesher.BuildChunkMesh(cells, SmallnessOf(area));
    }
    mesh->name = fmt::format("DetachedChunk_{}", chunkId);
    GameObject& object = GameObject::Create(fmt::format("EggChunk_Detached_{}", chunkId));
    object.transform.SetPose(transform.Position(), transform.Rotation());
    object.Add<MeshCollider>();
    HitSurfaceTag::Add(object, SurfaceType::Shell);
    auto& chunk = object.Add<EggShellChunk>();
    // Gets no cells, because their ids are no longer valid once the journal has ended. The keys
    // and paths set next describe the piece instead.
    chunk.Init(this, chunkId, {}, area, splitDepth);
    chunk.SetDetachedGeometry(keys, paths, scar);
    chunk.SetMesh(std::move(mesh), false);
    chunk.ShowItself(_shellMaterial);
    chunk.PrepareForPeel();
    // The piece is in none of the manager's lists, so ResetToInitialState doesn't destroy it; that
    // is left to the caller.
    return &object;
}
