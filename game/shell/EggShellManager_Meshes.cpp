/*
 * Works off the queues that cuts and releases fill, so that the costly work can be spread over
 * frames. Smoothing marks the chunks along changed seams as dirty, dirty chunks get meshes in
 * parallel, and colliders can be baked a few at a time afterwards. Released chunks become peelable
 * here. Smoothing belongs before the flush of dirty chunks, or those it touches are built twice.
 */
#include "engine/base/Log.h"
#include "engine/geometry/Mesh.h"
#include "engine/jobs/Job.h"
#include "engine/physics/MeshCollider.h"
#include "game/shell/EggEffectsManager.h"
#include "game/shell/EggShellManager.h"
#include "game/terrain/ColliderBaker.h"
#include "game/terrain/EggMeshGenerator.h"

#include <algorithm>
#include <chrono>

bool EggShellManager::MeshesSettling() const {
    // Colliders that still wait for baking don't count.
    return !_dirtyChunks.Empty() || !_pendingRelease.empty() || !_buckets.IsSettled();
}

void EggShellManager::SmoothSeams() {
    _smoothDirty = false;
    auto start = std::chrono::steady_clock::now();
    const std::vector<int>& changed = _seams.RecomputeGlobalSmoothing();
    for (int vertex : changed)
        for (int chunk : _seams.ChunksAlong(vertex))
            if (HasChunk(chunk)) _dirtyChunks.Add(chunk);
    if (_logPerformance)
        LogInfo("[EggPerf] RecomputeGlobalSmoothing ({} verts changed): {:.2f}ms", changed.size(),
                std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    if (_verifySmoothing) LogInfo("{}", _seams.VerifyIncrementalSmoothing());
}

// Chunks without a mesh get one at once, because there would be a hole; the others only as many as a frame can spare.
void EggShellManager::FlushDirtyChunks(int budget) {
    // A budget below 1 means no limit.
    if (budget < 1) budget = int(_dirtyChunks.Size());
    auto start = std::chrono::steady_clock::now();
    size_t waiting = _dirtyChunks.Size();
    std::vector<EggShellChunk*> chunks;
    for (int id : _dirtyChunks) {
        EggShellChunk* chunk = ActiveChunk(id);
        if (!chunk) chunk = PeelableChunk(id);
        bool isMissing = chunk && !chunk->GetMesh();
        // With a budget of 1 and five dirty chunks, three of them without a mesh, those three and
        // one other are built and the fifth stays dirty. Ids whose chunk is gone are dropped at no
        // cost.
        if (!isMissing && budget <= 0) continue;
        if (chunk) chunks.push_back(chunk);
        if (chunk && !isMissing) --budget;
        _dirtyChunks.Erase(id);
    }
    BuildMeshes(chunks);
    if (_logPerformance)
        LogInfo("[EggPerf] FlushDirtyChunks ({}/{} chunks): {:.2f}ms", chunks.size(), waiting,
                std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
}

void EggShellManager::BuildMeshes(const std::vector<EggShellChunk*>& chunks) {
    std::vector<std::shared_ptr<Mesh>> meshes(chunks.size());
    ShellMesher mesher = Mesher();
    // The workers only read the chunks, and each writes to its own slot. Naming, queueing and
    // bucketing change shared state, so they wait for the plain loop below.
    ParallelFor(int(chunks.size()), [&](int i) {
        const EggShellChunk& chunk = *chunks[size_t(i)];
        meshes[size_t(i)] = mesher.BuildChunkMesh(chunk.CellIds(), SmallnessOf(chunk.ApproximateArea()));
    });
    for (size_t i = 0; i < chunks.size(); ++i) {
        EggShellChunk& chunk = *chunks[i];
        bool bakesLater = _maxColliderBakesPerFrame > 0;
        meshes[i]->name = fmt::format("Chunk_{}", chunk.ChunkId());
        // The mesh is queued with the id so that BakeDeferredColliders can tell whether it is
        // still the current one. This has to come before the mesh is moved away.
        if (bakesLater) _deferredColliderBakes.emplace_back(chunk.ChunkId(), meshes[i]);
        chunk.SetMesh(std::move(meshes[i]), !bakesLater);
        // Loose chunks are drawn on their own, so only those still on the shell go into a bucket.
        if (HasChunk(chunk.ChunkId())) _buckets.AssignChunkToBucket(chunk);
    }
}

void EggShellManager::EnsureMesh(EggShellChunk& chunk) {
    if (!chunk.GetMesh()) BuildMeshes({&chunk});
}

void EggShellManager::BakeDeferredColliders() {
    for (int baked = 0; baked < _maxColliderBakesPerFrame && !_deferredColliderBakes.empty();) {
        auto [id, mesh] = std::move(_deferredColliderBakes.front());
        _deferredColliderBakes.pop_front();
        EggShellChunk* chunk = HasChunk(id) ? ActiveChunk(id) : PeelableChunk(id);
        // Stale entries don't use up the limit: a chunk that was rebuilt while waiting is in the
        // queue twice, and only the entry with its present mesh is baked.
        if (!chunk || chunk->GetMesh() != mesh) continue; // gone, or rebuilt since
        ColliderBaker::Bake(chunk->gameObject.Get<MeshCollider>(), mesh);
        ++baked;
    }
}

// Loose chunks get their own looks, and can be peeled from now on.
void EggShellManager::FlushPendingRelease() {
    std::vector<EggShellChunk*> chunks;
    // The queue is emptied first, so that no chunk is handled twice, and chunks destroyed while
    // waiting are skipped.
    for (auto& released : std::exchange(_pendingRelease, {}))
        if (released) chunks.push_back(released.Get());
    // Builds all released chunks in one parallel batch, or leaves them to the dirty list while
    // rebuilds are deferred.
    if (!DeferringRebuilds()) BuildMeshes(chunks);
    for (EggShellChunk* released : chunks) {
        EggShellChunk& chunk = *released;
        if (DeferringRebuilds()) _dirtyChunks.Add(chunk.ChunkId());
        chunk.ShowItself(_peelableMaterial ? _peelableMaterial : _shellMaterial);
        chunk.SetCanBePeeled();
        chunk.SetPeelResistance(PeelResistanceOf(chunk));
        _peelableChunks[chunk.ChunkId()] = chunk;
    }
}

void EggShellManager::ShowSeamEffects() {
    if (!_pendingSeamEdges.empty() && PlaysEffects())
        _effects->EmitAlongSeams(GetSeamSegments(_pendingSeamEdges));
    // Cleared even when effects are off, otherwise old edges would light up once they are on
    // again.
    _pendingSeamEdges.clear();
}
