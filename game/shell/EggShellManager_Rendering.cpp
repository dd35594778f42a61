#include "engine/base/Log.h"
#include "engine/jobs/Job.h"
#include "engine/physics/MeshCollider.h"
#include "engine/render/MeshRenderer.h"
#include "game/shell/EggEffectsManager.h"
#include "game/shell/EggShellManager.h"
#include "game/terrain/ColliderBaker.h"
#include "game/terrain/EggMeshGenerator.h"

#include <algorithm>
#include <chrono>

namespace {

constexpr float InvSqrt3 = 0.57735026f;
constexpr int ShellBucketCount = 14;
constexpr Vector3 BucketDirs[ShellBucketCount] = {
    {1, 0, 0},
    {-1, 0, 0},
    {0, 1, 0},
    {0, -1, 0},
    {0, 0, 1},
    {0, 0, -1},
    {InvSqrt3, InvSqrt3, InvSqrt3},
    {InvSqrt3, InvSqrt3, -InvSqrt3},
    {InvSqrt3, -InvSqrt3, InvSqrt3},
    {InvSqrt3, -InvSqrt3, -InvSqrt3},
    {-InvSqrt3, InvSqrt3, InvSqrt3},
    {-InvSqrt3, InvSqrt3, -InvSqrt3},
    {-InvSqrt3, -InvSqrt3, InvSqrt3},
    {-InvSqrt3, -InvSqrt3, -InvSqrt3},
};

}

bool EggShellManager::MeshesSettling() const {
    return !_dirtyChunks.Empty() || !_pendingRelease.empty() || _combining ||
           std::any_of(_shellBuckets.begin(), _shellBuckets.end(), [](auto& bucket) { return bucket.dirty; });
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

// Chunks without a mesh get one at once, since there would be a hole; of the others so many that a frame can
// spare it.
void EggShellManager::FlushDirtyChunks(int budget) {
    if (budget < 1) budget = int(_dirtyChunks.Size());
    auto start = std::chrono::steady_clock::now();
    size_t waiting = _dirtyChunks.Size();
    std::vector<EggShellChunk*> chunks;
    for (int id : _dirtyChunks) {
        EggShellChunk* chunk = ActiveChunk(id);
        if (!chunk) chunk = PeelableChunk(id);
        bool isMissing = chunk && !chunk->GetMesh() && !_settlingAfterReplay;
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
    ParallelFor(int(chunks.size()), [&](int i) {
        const EggShellChunk& chunk = *chunks[size_t(i)];
        meshes[size_t(i)] = mesher.BuildChunkMesh(chunk.CellIds(), TintOf(chunk.ApproximateArea()));
    });
    for (size_t i = 0; i < chunks.size(); ++i) {
        EggShellChunk& chunk = *chunks[i];
        bool bakesLater = _maxColliderBakesPerFrame > 0;
        meshes[i]->name = fmt::format("Chunk_{}", chunk.ChunkId());
        if (bakesLater) _deferredColliderBakes.emplace_back(chunk.ChunkId(), meshes[i]);
        chunk.SetMesh(std::move(meshes[i]), !bakesLater);
        if (HasChunk(chunk.ChunkId())) AssignChunkToBucket(chunk);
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
        if (!chunk || chunk->GetMesh() != mesh) continue; // gone, or rebuilt since
        ColliderBaker::Bake(chunk->gameObject.Get<MeshCollider>(), mesh);
        ++baked;
    }
}

// Loose chunks get the looks of their own, and can be peeled from now on.
void EggShellManager::FlushPendingRelease() {
    std::vector<EggShellChunk*> chunks;
    for (auto& released : std::exchange(_pendingRelease, {}))
        if (released) chunks.push_back(released.Get());
    if (!DeferringRebuilds()) BuildMeshes(chunks);
    for (EggShellChunk* released : chunks) {
        EggShellChunk& chunk = *released;
        if (DeferringRebuilds()) _dirtyChunks.Add(chunk.ChunkId());
        chunk.ShowItself(_peelableMaterial ? _peelableMaterial : _shellMaterial);
        chunk.SetCanBePeeled();
        chunk.SetPeelResistance(
            chunk.ApproximateArea() * 10 *
            ((_scarPeelResistance - 1) * Clamp01(_grid.ChunkScar01(chunk.CellIds())) + 1));
        _peelableChunks[chunk.ChunkId()] = chunk;
    }
}

void EggShellManager::ShowSeamEffects() {
    if (!_pendingSeamEdges.empty() && PlaysEffects())
        _effects->EmitAlongSeams(GetSeamSegments(_pendingSeamEdges));
    _pendingSeamEdges.clear();
}

// Attached chunks are drawn together.

void EggShellManager::EnableBucketRendering() {
    if (IsBucketMode() || _debugChunkColors) return;
    _shellBuckets = std::vector<ShellBucket>(ShellBucketCount);
    for (int i = 0; i < ShellBucketCount; ++i) {
        GameObject& object = GameObject::Create(fmt::format("ShellBucket_{}", i), &transform);
        object.transform.SetLocalPose({}, {});
        auto& renderer = object.Add<MeshRenderer>();
        renderer.materials = {_shellMaterial};
        renderer.renderingLayers = RenderingLayers;
        _shellBuckets[size_t(i)].renderer = renderer;
    }
}

Vector3 EggShellManager::GetBucketDirection(int bucket) { return BucketDirs[bucket]; }

int EggShellManager::GetBucketIndex(Vector3 direction) {
    int nearest = 0;
    for (int i = 1; i < ShellBucketCount; ++i)
        if (Dot(direction, BucketDirs[i]) > Dot(direction, BucketDirs[nearest])) nearest = i;
    return nearest;
}

MeshRenderer* EggShellManager::GetBucketRenderer(int bucket) const {
    return IsBucketMode() ? _shellBuckets[size_t(bucket)].renderer.Get() : nullptr;
}

// A chunk stays in the bucket that its first mesh belongs to.
void EggShellManager::AssignChunkToBucket(const EggShellChunk& chunk) {
    if (!IsBucketMode() || !chunk.GetMesh()) return;
    int* known = _chunkBucketMap.Find(chunk.ChunkId());
    int index = known ? *known : GetBucketIndex(chunk.GetMesh()->GetBounds().Center().Normalized());
    if (!known) _chunkBucketMap[chunk.ChunkId()] = index;
    ShellBucket& bucket = _shellBuckets[size_t(index)];
    bucket.chunkIds.Add(chunk.ChunkId());
    bucket.dirty = true;
}

void EggShellManager::RemoveChunkFromBucket(int chunkId) {
    int* index = _chunkBucketMap.Find(chunkId);
    if (!index) return;
    ShellBucket& bucket = _shellBuckets[size_t(*index)];
    bucket.chunkIds.Erase(chunkId);
    bucket.dirty = true;
    _chunkBucketMap.Erase(chunkId);
}

// Meshes are joined in the background, one batch at a time: they don't change once they are made. A bucket
// takes its joined meshes in turn, since they are too large to be made and freed all the time.
void EggShellManager::RebuildDirtyBuckets() {
    if (_combining) return;
    std::vector<Batch> batches;
    for (ShellBucket& bucket : _shellBuckets) {
        if (!bucket.dirty) continue;
        bucket.dirty = false;
        Batch& batch = batches.emplace_back();
        batch.renderer = bucket.renderer;
        auto unused = std::find_if(bucket.meshes.begin(), bucket.meshes.end(),
                                   [](auto& mesh) { return mesh.use_count() == 1; });
        if (unused == bucket.meshes.end()) unused = bucket.meshes.insert(unused, std::make_shared<Mesh>());
        batch.joined = *unused;
        for (int id : bucket.chunkIds)
            if (EggShellChunk* chunk = ActiveChunk(id); chunk && chunk->GetMesh())
                batch.parts.emplace_back(chunk->GetMesh(), chunk->transform.LocalScale().x);
    }
    if (batches.empty()) return;

    _combining = true;
    auto join = [batches = std::move(batches)]() mutable {
        for (Batch& batch : batches) batch.Join();
        return std::move(batches);
    };
    RunInBackground(*this, std::move(join), [this](std::vector<Batch>* joined) {
        _combining = false;
        if (!joined) return;
        for (Batch& batch : *joined)
            if (batch.renderer) batch.renderer->mesh = std::move(batch.joined);
    });
}

void EggShellManager::Batch::Join() {
    Mesh& mesh = *joined;
    mesh.name = "ShellBucket";
    mesh.positions.clear(), mesh.normals.clear(), mesh.colors.clear(), mesh.indices.clear();
    mesh.uv[0].clear(), mesh.uv[2].clear();
    auto append = [](auto& to, const auto& from) { to.insert(to.end(), from.begin(), from.end()); };
    for (auto& [part, scale] : parts) {
        uint32_t first = uint32_t(mesh.positions.size());
        for (Vector3 position : part->positions) mesh.positions.push_back(position * scale);
        for (uint32_t index : part->indices) mesh.indices.push_back(first + index);
        append(mesh.normals, part->normals);
        append(mesh.colors, part->colors);
        append(mesh.uv[0], part->uv[0]);
        append(mesh.uv[2], part->uv[2]);
    }
    mesh.Changed();
    parts.clear();
}
