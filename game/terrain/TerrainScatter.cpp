/*
 * Places small meshes on the surfaces of modified chunks and draws them as instances. Chunks with
 * a newly built mesh enter a queue; LateUpdate takes a few per frame, computes their poses and
 * stores them by chunk, and Draw submits what is stored. Random numbers are seeded for each
 * triangle from its position, so the order in which chunks are handled doesn't matter.
 */
#include "game/terrain/TerrainScatter.h"

#include "engine/base/Hash.h"
#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/render/Camera.h"
#include "engine/render/Instances.h"
#include "game/services/TimelapseRender.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainChunk.h"
#include "game/terrain/TerrainTypeRegistry.h"

#include <algorithm>

DESCRIBE_RECORD(ScatterKind, label, mesh, fromAfar, material, onlyOn, perSquareMetre, minScale, maxScale,
                sink, alignToNormal, minDepth, maxDepth, shadows)
COMPONENT_CLASS(TerrainScatter) {
    FIELDS(kinds, seed, chunksPerFrame, maxPerChunkPerKind);
    type.order = 8500; // after the visible chunks have been determined
}

namespace {

float Next01(uint32_t& state) {
    // The upper 24 bits fit a float exactly, so the result can't round up to 1.
    state = MixBits(state + 0x6D2B79F5u);
    return float(state >> 8) * 0x1p-24f;
}
uint32_t SeedFor(int seed, Vector3 centre, uint32_t kindIndex) {
    constexpr float QuantizeScale = 64;
    uint32_t hash = MixBits(uint32_t(seed) ^ 0x9E3779B9u);
    // Positions are rounded to 1/64 before hashing, so 0.5 becomes 32, and most tiny differences
    // in a vertex don't change the seed.
    for (float at : {centre.x, centre.y, centre.z})
        hash = MixBits(hash ^ uint32_t(RoundToInt(at * QuantizeScale)));
    // Gives each kind its own sequence on the same triangle. Reordering the kinds therefore moves
    // what grows.
    return MixBits(hash ^ kindIndex);
}
}

void TerrainScatter::Awake() {
    _terrain = gameObject.Get<EggTerrain>();
    // This only reports mistakes; IsUsable later skips kinds without a mesh or material.
    for (size_t i = 0; i < kinds.size(); ++i) {
        if (!kinds[i].mesh || !kinds[i].material)
            LogError("[TerrainScatter] Kind {} ('{}') has no mesh or material", i, kinds[i].label);
        for (auto& type : kinds[i].onlyOn)
            if (auto* registry = _terrain->TypeRegistry(); registry && registry->GetTypeId(type.get()) < 0)
                LogError("[TerrainScatter] Kind {} ('{}') lists '{}', not in TerrainTypeRegistry", i,
                         kinds[i].label, type ? type->name : "");
    }
}

void TerrainScatter::OnEnable() {
    EggTerrainChunk::MeshBuilt().Add(
        this, [this](EggTerrainChunk& chunk) { _queue.Add(_terrain->Field().ChunkIndex(chunk.id)); });
    TimelapseRender::Preparing().Add(this, [this](Camera& camera) { Draw(&camera, false); });
    // Chunks built before the subscription raised no event here, so all are queued once.
    for (size_t i = 0; i < _terrain->Chunks().size(); ++i) _queue.Add(int(i));
}

void TerrainScatter::OnDisable() {
    EggTerrainChunk::MeshBuilt().Remove(this);
    TimelapseRender::Preparing().Remove(this);
}

void TerrainScatter::LateUpdate() {
    int left = chunksPerFrame;
    for (int i : _queue) {
        // Chunks that turn out to have nothing to show use up the budget, too.
        if (left-- <= 0) break;
        _queue.Erase(i);
        // Dropped before the checks below, so that a chunk that lost its surface doesn't keep its
        // old growth.
        _scatter.Erase(i);
        const EggTerrainChunk& chunk = *_terrain->Chunks()[size_t(i)];
        if (!chunk.modified || !chunk.HasVertices()) continue;
        Poses poses = Scatter(chunk);
        for (auto& ofKind : poses)
            for (Matrix4& pose : ofKind) pose = transform.LocalToWorld() * pose;
        _scatter[i] = std::move(poses);
    }
    Draw(nullptr, true);
}

// Usually draws only what is visible; a picture of the whole egg gets the rest, too.
void TerrainScatter::Draw(const Camera* camera, bool seen) const {
    constexpr float Afar = 4;
    const Camera* eye = camera ? camera : Camera::Main();
    for (auto& [index, poses] : _scatter) {
        const EggTerrainChunk& chunk = *_terrain->Chunks()[size_t(index)];
        // LateUpdate asks for the seen chunks and the time-lapse callback for the others, so the
        // two calls complement each other.
        if (chunk.IsSeen() != seen) continue;
        Vector3 centre = transform.ToWorldPoint(chunk.centre);
        bool isAfar = eye && Distance(eye->transform.Position(), centre) > Afar;
        // Poses are matched to kinds by index, so the list of kinds must not shrink or be
        // reordered once chunks are scattered.
        for (size_t i = 0; i < poses.size(); ++i)
            if (!poses[i].empty())
                DrawInstances({.mesh = isAfar && kinds[i].fromAfar ? kinds[i].fromAfar : kinds[i].mesh,
                               .material = kinds[i].material,
                               .poses = poses[i],
                               .bounds = Bounds::Around(centre, chunk.size + Vector3::One()),
                               .camera = camera,
                               .layer = gameObject.Layer(),
                               .castShadows = kinds[i].shadows});
    }
}

bool TerrainScatter::IsUsable(const ScatterKind& kind) const {
    return kind.mesh && kind.material && kind.perSquareMetre > 0;
}

bool TerrainScatter::GrowsOn(const ScatterKind& kind, int typeId) const {
    TerrainTypeRegistry* registry = _terrain->TypeRegistry();
    // Without a registry the restriction can't be checked, and the kind grows everywhere.
    return kind.onlyOn.empty() || !registry ||
           std::any_of(kind.onlyOn.begin(), kind.onlyOn.end(),
                       [&](auto& type) { return registry->GetTypeId(type.get()) == typeId; });
}

TerrainScatter::Poses TerrainScatter::Scatter(const EggTerrainChunk& chunk) const {
    Poses poses(kinds.size());
    const Mesh& mesh = chunk.GetMesh();
    for (int part = 0; part < chunk.SubmeshCount(); ++part) {
        SubMesh triangles = mesh.subMeshes[size_t(part)];
        for (size_t kind = 0; kind < kinds.size(); ++kind) {
            if (!IsUsable(kinds[kind]) || !GrowsOn(kinds[kind], chunk.SubmeshType(part))) continue;
            for (uint32_t i = 0; i < triangles.indexCount; i += 3) {
                Vector3 corners[3], normal;
                for (size_t k = 0; k < 3; ++k) {
                    uint32_t vertex = mesh.indices[triangles.firstIndex + i + k];
                    corners[k] = mesh.positions[vertex];
                    // Left as a sum, since ScatterTriangle normalizes it.
                    normal += mesh.normals[vertex];
                }
                ScatterTriangle(kinds[kind], uint32_t(kind), corners, normal, poses[kind]);
            }
        }
    }
    return poses;
}

void TerrainScatter::ScatterTriangle(const ScatterKind& kind, uint32_t kindIndex, const Vector3 (&corners)[3],
                                     Vector3 normal, std::vector<Matrix4>& poses) const {
    Vector3 a = corners[1] - corners[0], b = corners[2] - corners[0], face = Cross(a, b);
    float area = face.Length() / 2;
    if (area <= 1e-6f) return;
    Vector3 centre = (corners[0] + corners[1] + corners[2]) / 3;
    uint32_t state = SeedFor(seed, centre, kindIndex);
    float expected = area * kind.perSquareMetre;
    // The fraction becomes a chance, which keeps the density right even on tiny triangles: an area
    // of 1.5 at 1.5 per square metre expects 2.25, so 2 and, in a quarter of cases, a third.
    int count = ToInt(expected);
    count += Next01(state) < expected - float(count);
    float depth = count > 0 ? _terrain->ComputeNormalizedDepth(centre) : 0;
    // Depth is tested once, at the centre, so a triangle is accepted or rejected as a whole.
    if (count == 0 || depth < kind.minDepth || depth > kind.maxDepth) return;

    // Vertex normals that cancel out leave no direction, so the triangle's own is used.
    normal = normal.SqrLength() > 1e-10f ? normal.Normalized() : face.Normalized();
    Vector3 axis = Slerp(Vector3::Up(), normal, kind.alignToNormal).Normalized();
    // The cap spans the whole chunk: once it is reached, later triangles get nothing of this kind.
    for (int i = 0; i < count && int(poses.size()) < maxPerChunkPerKind; ++i) {
        // The order of these draws is part of the result; changing it moves everything.
        float u = Next01(state), v = Next01(state);
        // Folds the far half of the parallelogram back onto the triangle, which keeps the spread
        // even: 0.8 and 0.7 become 0.2 and 0.3.
        if (u + v > 1) u = 1 - u, v = 1 - v;
        Quaternion turn = Quaternion::AngleAxis(Next01(state) * 360, Vector3::Up());
        float scale = Lerp(kind.minScale, kind.maxScale, Next01(state));
        // The turn about the upright axis comes first, then the tilt, so the mesh spins around its
        // own stem.
        poses.push_back(Matrix4::Pose(corners[0] + a * u + b * v - normal * kind.sink,
                                      Quaternion::FromToRotation(Vector3::Up(), axis) * turn,
                                      Vector3::One() * scale));
    }
}
