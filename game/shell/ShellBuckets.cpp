/*
 * Joins the meshes of the shell's chunks into one mesh for each of 60 directions, and joins again
 * only the buckets marked dirty. Assigning or removing a chunk marks the buckets with parts that
 * touch it, and a rebuild first marks those where the flesh behind has changed. It then copies the
 * parts into batches, which are joined in the background and handed to the renderers in a
 * callback. No other join starts before that.
 */
#include "game/shell/ShellBuckets.h"

#include "engine/jobs/Job.h"
#include "engine/objects/GameObject.h"
#include "engine/render/MeshRenderer.h"
#include "game/shell/EggShellChunk.h"
#include "game/shell/LongKeyMap.h"
#include "game/shell/ShellGrid.h"
#include "game/shell/ShellSimplifier.h"
#include "game/terrain/EggTerrain.h"

#include <algorithm>
#include <bit>

// What can be seen of the shell from outside. At each side of a chunk, only the highest of the walls there is visible.
// Neighbours have the same outer points at a side, so those identify it.
class ShellBuckets::Sight {
public:
    void Add(const Part& part) {
        const Mesh& mesh = *part.mesh;
        // Each wall is a quad of two triangles, so six indices. The scan goes backwards and stops
        // at the first six that aren't a wall.
        for (size_t end = mesh.indices.size(); end > 0; end -= 6) { // walls come last
            uint32_t first = mesh.indices[end - 6];
            if (!IsWall(mesh, first)) break;
            int& highest = _highest[SideOf(mesh, first)];
            highest = std::max(highest, Height(part));
        }
    }
    bool Sees(const Part& part, uint32_t firstCorner) const { // of a triangle
        const Mesh& mesh = *part.mesh;
        // Walls of equal height both count as the highest, so both stay.
        if (IsWall(mesh, firstCorner)) return _highest.Find(SideOf(mesh, firstCorner)) == Height(part);
        return mesh.colors[firstCorner].b == 0; // not the inner skin
    }

private:
    static bool IsWall(const Mesh& mesh, uint32_t corner) { return mesh.colors[corner].g > 0; }
    // In millionths, so that heights can be compared exactly: a scale of 1.02 becomes 1020000.
    static int Height(const Part& part) { return RoundToInt(part.scale * 1e6f); }

    // A wall's triangles begin with the first of its vertices, and these with its two outer points.
    static uint64_t SideOf(const Mesh& mesh, uint32_t first) {
        return KeyOf(mesh.positions[first]) + KeyOf(mesh.positions[first + 1]);
    }
    // Hashes the exact bits of the numbers. Neighbours' points must be equal to the last bit, or
    // their walls are taken for different sides and both are drawn.
    static uint64_t KeyOf(Vector3 p) {
        uint64_t key = 1;
        for (float number : {p.x, p.y, p.z})
            key = (key ^ std::bit_cast<uint32_t>(number)) * 0x9E3779B97F4A7C15;
        return key;
    }
    LongKeyMap _highest; // by side
};

// The direction needn't have unit length, since that scales all the products alike. Of equally
// near directions, the first wins.
int ShellBuckets::GetBucketIndex(Vector3 direction) {
    static const std::vector<Vector3> directions = ShellGrid::FibonacciSphere(BucketCount);
    return int(std::max_element(directions.begin(), directions.end(),
                                [&](Vector3 a, Vector3 b) { return Dot(a, direction) < Dot(b, direction); }) -
               directions.begin());
}

void ShellBuckets::EnableBucketRendering(Component& shell, const EggTerrain* flesh,
                                         const std::shared_ptr<Material>& material,
                                         uint32_t renderingLayers) {
    _flesh = flesh;
    _buckets = std::vector<Bucket>(BucketCount);
    for (int i = 0; i < BucketCount; ++i) {
        GameObject& object = GameObject::Create(fmt::format("ShellBucket_{}", i), &shell.transform);
        // Join applies nothing but a part's scale, so the bucket has to lie at the shell's own
        // origin.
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
    const Bounds& bounds = chunk.GetMesh()->GetBounds();
    // Choosing again for a changed mesh could pick another bucket, and the old part would stay
    // behind in the first.
    if (!_bucketOfChunk.Contains(id)) _bucketOfChunk[id] = GetBucketIndex(bounds.Center().Normalized());
    _buckets[size_t(_bucketOfChunk[id])].parts[id] = {chunk.GetMesh(), bounds, chunk.transform.LocalScale().x,
                                                      IsDugBehind(bounds)};
    // Comes after the part is stored, so that the part meets its own bounds and marks its own
    // bucket too.
    ChangeAround(bounds);
}

void ShellBuckets::RemoveChunkFromBucket(int chunkId) {
    const int* index = _bucketOfChunk.Find(chunkId);
    if (!index) return;
    auto& parts = _buckets[size_t(*index)].parts;
    // Must come before the part is erased, because the part itself marks its bucket here.
    ChangeAround(parts[chunkId].bounds);
    parts.Erase(chunkId);
    _bucketOfChunk.Erase(chunkId);
}

// Neighbours' walls might now be visible, or hidden.
void ShellBuckets::ChangeAround(Bounds bounds) {
    for (Bucket& bucket : _buckets) {
        if (bucket.dirty) continue;
        for (auto& [id, part] : bucket.parts) bucket.dirty |= part.bounds.Intersects(bounds);
    }
}

bool ShellBuckets::IsDugBehind(Bounds bounds) const {
    // Without flesh the answer is yes, which makes Join keep inner skins and all walls.
    if (!_flesh || !_flesh->IsInitialized()) return true;
    constexpr float Sunk = 0.2f; // small pieces reach deeper than their mesh says
    const TerrainField& field = _flesh->Field();
    bounds.Expand(Sunk + field.MeanVoxel() / 2);
    return !field.IsVirgin(field.LocalToVoxel(bounds.min), field.LocalToVoxel(bounds.max));
}

void ShellBuckets::LookBehind() {
    if (!_flesh || !_flesh->IsInitialized() || _fleshVersion == _flesh->DensityVersion()) return;
    _fleshVersion = _flesh->DensityVersion();
    for (Bucket& bucket : _buckets)
        for (auto& [id, part] : bucket.parts)
            if (bool is = IsDugBehind(part.bounds); std::exchange(part.isDugBehind, is) != is)
                bucket.dirty = true;
}

void ShellBuckets::Clear() {
    // The renderers keep their meshes until the next rebuild joins an empty list of parts for each
    // of them.
    for (Bucket& bucket : _buckets) bucket.parts.Clear(), bucket.dirty = true;
    _bucketOfChunk.Clear();
}

bool ShellBuckets::IsSettled() const {
    // Without buckets this is true, which also ends RebuildDirtyBuckets early before bucket mode.
    return !_joining &&
           std::none_of(_buckets.begin(), _buckets.end(), [](auto& bucket) { return bucket.dirty; });
}

// The chunks' meshes never change once they are made, so workers can read them. A bucket uses its joined meshes in
// turn, because they are too large to be allocated and freed all the time.
void ShellBuckets::RebuildDirtyBuckets(Component& shell) {
    if (_joining) return;
    LookBehind();
    if (IsSettled()) return;
    std::vector<Batch> batches;
    for (Bucket& bucket : _buckets) {
        // Clean buckets get a batch too, without a mesh to fill: their walls can hide those of a
        // neighbour in a dirty bucket.
        Batch& batch = batches.emplace_back(Batch{bucket.renderer, {}, nullptr});
        for (auto& [id, part] : bucket.parts) batch.parts.push_back(part);
        // The flag is cleared before the join, so a change made meanwhile sets it again and the
        // next rebuild picks it up.
        if (!std::exchange(bucket.dirty, false)) continue;
        // A count of one means that only this list holds the mesh. The one being drawn is also
        // held by its renderer and must not be overwritten.
        auto unused = std::find_if(bucket.meshes.begin(), bucket.meshes.end(),
                                   [](auto& mesh) { return mesh.use_count() == 1; });
        if (unused == bucket.meshes.end()) unused = bucket.meshes.insert(unused, std::make_shared<Mesh>());
        batch.joined = *unused;
    }

    _joining = true;
    auto join = [batches = std::move(batches)]() mutable {
        // All walls have to be added before the parallel part begins. From then on, the workers
        // only read this.
        Sight sight;
        for (const Batch& batch : batches)
            for (const Part& part : batch.parts) sight.Add(part);
        ParallelFor(int(batches.size()), [&](int i) {
            Batch& batch = batches[size_t(i)];
            if (batch.joined) {
                Join(batch.parts, sight, *batch.joined);
                batch.fronts = FrontsOf(batch.parts);
            }
            batch.parts.clear();
        });
        return std::move(batches);
    };
    RunInBackground(shell, std::move(join), [this](std::vector<Batch>* batches) {
        // Reset even if no batches arrive, or no later rebuild could start.
        _joining = false;
        if (!batches) return;
        for (Batch& batch : *batches) {
            // The renderer might have been destroyed during the join. A clean bucket has no new
            // mesh and keeps its old one.
            if (!batch.renderer || !batch.joined) continue;
            batch.renderer->mesh = std::move(batch.joined);
            batch.renderer->fronts = std::move(batch.fronts);
        }
    });
}

// To see any of the parts, an eye has to be above the flesh somewhere, unless it looks from inside.
std::vector<Plane> ShellBuckets::FrontsOf(const std::vector<Part>& parts) {
    std::vector<Plane> fronts;
    for (const Part& part : parts) {
        // One part that is dug behind can be seen from inside, so the planes gathered so far are
        // dropped too.
        if (part.isDugBehind) return {};
        const Mesh& mesh = *part.mesh;
        for (size_t i = 0; i < mesh.positions.size(); ++i)
            if (mesh.colors[i].b > 0)
                fronts.push_back(Plane::Through(mesh.positions[i] * part.scale, -mesh.normals[i]));
    }
    return fronts;
}

// Clearing the vectors keeps their memory for the next join. Each part needs normals, colours and
// uv 0 and 2 for every vertex.
void ShellBuckets::Join(const std::vector<Part>& parts, const Sight& sight, Mesh& joined) {
    joined.name = "ShellBucket";
    joined.positions.clear(), joined.normals.clear(), joined.colors.clear(), joined.indices.clear();
    joined.uv[0].clear(), joined.uv[2].clear();
    std::vector<uint32_t> indices;
    std::vector<int> places; // of the part's vertices in the joined mesh; -1: not needed yet
    for (const Part& part : parts) {
        const Mesh& mesh = *part.mesh;
        places.assign(mesh.positions.size(), -1);
        ShellSimplifier::Simplify(mesh, indices);
        for (size_t triangle = 0; triangle < indices.size(); triangle += 3) {
            // A triangle is judged by its first corner alone, so simplified walls still have to
            // begin with their first outer point.
            if (!part.isDugBehind && !sight.Sees(part, indices[triangle])) continue;
            for (size_t i = triangle; i < triangle + 3; ++i) {
                uint32_t vertex = indices[i];
                int& place = places[vertex];
                // A vertex is copied when a kept triangle first needs it, and shared after that: a
                // quad's six indices add four vertices.
                if (place < 0) {
                    place = int(joined.positions.size());
                    joined.positions.push_back(mesh.positions[vertex] * part.scale);
                    joined.normals.push_back(mesh.normals[vertex]);
                    joined.colors.push_back(mesh.colors[vertex]);
                    joined.uv[0].push_back(mesh.uv[0][vertex]);
                    joined.uv[2].push_back(mesh.uv[2][vertex]);
                }
                joined.indices.push_back(uint32_t(place));
            }
        }
    }
    joined.Changed();
}
