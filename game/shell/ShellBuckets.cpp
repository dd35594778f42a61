#include "game/shell/ShellBuckets.h"

#include "engine/jobs/Job.h"
#include "engine/objects/GameObject.h"
#include "engine/render/MeshRenderer.h"
#include "game/shell/EggShellChunk.h"

#include <algorithm>

Vector3 ShellBuckets::GetBucketDirection(int bucket) {
    constexpr float s = 0.57735026f; // 1 / √3
    static constexpr Vector3 directions[BucketCount] = {
        {1, 0, 0},  {-1, 0, 0}, {0, 1, 0},   {0, -1, 0}, {0, 0, 1},   {0, 0, -1},  {s, s, s},
        {s, s, -s}, {s, -s, s}, {s, -s, -s}, {-s, s, s}, {-s, s, -s}, {-s, -s, s}, {-s, -s, -s}};
    return directions[bucket];
}

int ShellBuckets::GetBucketIndex(Vector3 direction) {
    int nearest = 0;
    for (int i = 1; i < BucketCount; ++i)
        if (Dot(direction, GetBucketDirection(i)) > Dot(direction, GetBucketDirection(nearest))) nearest = i;
    return nearest;
}

void ShellBuckets::EnableBucketRendering(Component& shell, const std::shared_ptr<Material>& material,
                                         uint32_t renderingLayers) {
    _buckets = std::vector<Bucket>(BucketCount);
    for (int i = 0; i < BucketCount; ++i) {
        GameObject& object = GameObject::Create(fmt::format("ShellBucket_{}", i), &shell.transform);
        object.transform.SetLocalPose({}, {});
        auto& renderer = object.Add<MeshRenderer>();
        renderer.materials = {material};
        renderer.renderingLayers = renderingLayers;
        _buckets[size_t(i)].renderer = renderer;
    }
}

// A chunk stays in the bucket that its first mesh belongs to.
void ShellBuckets::AssignChunkToBucket(const EggShellChunk& chunk) {
    if (!IsBucketMode()) return;
    int id = chunk.ChunkId();
    if (!_bucketOfChunk.Contains(id))
        _bucketOfChunk[id] = GetBucketIndex(chunk.GetMesh()->GetBounds().Center().Normalized());
    Bucket& bucket = _buckets[size_t(_bucketOfChunk[id])];
    bucket.parts[id] = {chunk.GetMesh(), chunk.transform.LocalScale().x};
    bucket.dirty = true;
}

void ShellBuckets::RemoveChunkFromBucket(int chunkId) {
    const int* index = _bucketOfChunk.Find(chunkId);
    if (!index) return;
    Bucket& bucket = _buckets[size_t(*index)];
    bucket.parts.Erase(chunkId);
    bucket.dirty = true;
    _bucketOfChunk.Erase(chunkId);
}

void ShellBuckets::Clear() {
    for (Bucket& bucket : _buckets) bucket.parts.Clear(), bucket.dirty = true;
    _bucketOfChunk.Clear();
}

bool ShellBuckets::IsSettled() const {
    return !_joining &&
           std::none_of(_buckets.begin(), _buckets.end(), [](auto& bucket) { return bucket.dirty; });
}

// The chunks' meshes don't change once they are made, so that workers may read them. A bucket takes its joined
// meshes in turn, since they are too large to be made and freed all the time.
void ShellBuckets::RebuildDirtyBuckets(Component& shell) {
    if (_joining) return;
    std::vector<Batch> batches;
    for (Bucket& bucket : _buckets) {
        if (!bucket.dirty) continue;
        bucket.dirty = false;
        auto unused = std::find_if(bucket.meshes.begin(), bucket.meshes.end(),
                                   [](auto& mesh) { return mesh.use_count() == 1; });
        if (unused == bucket.meshes.end()) unused = bucket.meshes.insert(unused, std::make_shared<Mesh>());
        Batch& batch = batches.emplace_back(Batch{bucket.renderer, {}, *unused});
        for (auto& [id, part] : bucket.parts) batch.parts.push_back(part);
    }
    if (batches.empty()) return;

    _joining = true;
    auto join = [batches = std::move(batches)]() mutable {
        for (Batch& batch : batches) batch.Join();
        return std::move(batches);
    };
    RunInBackground(shell, std::move(join), [this](std::vector<Batch>* joined) {
        _joining = false;
        if (!joined) return;
        for (Batch& batch : *joined)
            if (batch.renderer) batch.renderer->mesh = std::move(batch.joined);
    });
}

void ShellBuckets::Batch::Join() {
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
