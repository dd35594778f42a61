#include "game/terrain/EggTerrain.h"

#include "engine/base/Log.h"
#include "engine/jobs/Workers.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/MeshRenderer.h"
#include "game/audio/HitSurfaceTag.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/session/WorldSeed.h"
#include "game/terrain/EggMembrane.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/TerrainTypeRegistry.h"

#include <algorithm>
#include <chrono>
#include <numeric>

COMPONENT_CLASS(EggTerrain) {
    PRIVATE_FIELDS(eggMesh, numChunks, numPointsPerAxis, isoLevel, useFlatShading, boundsPadding,
                   surfacePadding, terrainThickness, sphereBlendStart, sphereBlendEnd, material, typeRegistry,
                   motionBlendVoxels, carveSharpness, digStrengthToRate, healSnapEpsilon, healAirCap,
                   healProtectBand, healStepSeconds, healMaxSteps, minSolidNeighbors, erodeIterations,
                   erodePadding, maxChunkRebuildsPerFrame, initialChunksPerFrame, debugTimings);
}

void EggTerrain::Start() { StartRoutine(InitializeRoutine()); }
void EggTerrain::OnDestroy() { _meshJobs.clear(); }

Routine EggTerrain::InitializeRoutine() {
    // Veins follow from the world's seed, which a session decides and its clients are told.
    while (!WorldSeed::IsKnown()) {
        if (!NetworkServer::IsActive() && !NetworkClient::IsActive()) {
            LogWarning("[EggTerrain] No network session for world seed, using legacy egg");
            WorldSeed::Set(0, true);
            break;
        }
        co_await NextFrame{};
    }
    auto start = std::chrono::steady_clock::now();
    if (!_eggMesh) _eggMesh = gameObject.Get<EggMeshGenerator>();

    // The field's box around the egg, and the flesh in it.
    float radius = _eggMesh->Radius(), height = _eggMesh->Height();
    Vector3 half{radius + _boundsPadding, height + _boundsPadding, radius + _boundsPadding};
    constexpr float MinBlendWidth = 0.05f;
    _shape = {.radius = radius - _surfacePadding,
              .height = height - _surfacePadding,
              .sharpness = _eggMesh->Sharpness(),
              .thickness = _terrainThickness,
              .sphereBlendStart = _sphereBlendStart,
              .sphereBlendEnd = Max(_sphereBlendEnd, _sphereBlendStart + MinBlendWidth)};
    _field.isoLevel = _isoLevel;
    _field.Layout(half * 2, _numChunks, _numPointsPerAxis);
    CreateChunks();
    co_await NextFrame{};
    ComputeDensity();
    co_await NextFrame{};

    std::vector<int> all(_chunks.size());
    std::iota(all.begin(), all.end(), 0);
    co_await BuildInGroups(all, [this](float progress) { _progress = progress; });
    RebuildBatch();
    co_await NextFrame{};

    _depositManager = gameObject.Get<TerrainDepositManager>();
    if (_depositManager) co_await _depositManager->InitializeRoutine(*this);
    if (auto* membrane = gameObject.Get<EggMembrane>())
        membrane->Generate(*_eggMesh, _surfacePadding, _terrainThickness);

    if (_debugTimings) {
        std::chrono::duration<double, std::milli> taken = std::chrono::steady_clock::now() - start;
        LogInfo("[EggTerrain] Init: {:.0f} ms, {} chunks", taken.count(), _chunks.size());
    }
    _progress = 1;
    _initialized = true;
}

void EggTerrain::CreateChunks() {
    std::vector<std::shared_ptr<Material>> materials{_material};
    if (_typeRegistry && _typeRegistry->TypeCount() > 0) {
        materials = _typeRegistry->GetMaterials();
        for (int i = 0; i < _typeRegistry->TypeCount(); ++i)
            if (auto& type = _typeRegistry->GetType(i))
                _stillness.ofType[i] = 1 - Clamp01(type->vertexMotion);
    }
    _stillness.blend = _motionBlendVoxels;

    auto makePart = [&](std::string name) -> GameObject& {
        GameObject& part = GameObject::Create(std::move(name), &transform);
        part.transform.SetLocalPose({}, {});
        part.SetLayer(gameObject.Layer());
        HitSurfaceTag::Add(part, SurfaceType::Terrain);
        return part;
    };
    Vector3 size{_field.boundsSize.x / float(_numChunks.x), _field.boundsSize.y / float(_numChunks.y),
                 _field.boundsSize.z / float(_numChunks.z)};
    for (int i = 0; i < _field.ChunkCount(); ++i) {
        Vector3Int at = _field.ChunkAt(i);
        Vector3 centre{size.x * (float(at.x) - float(_numChunks.x - 1) / 2),
                       size.y * (float(at.y) - float(_numChunks.y - 1) / 2),
                       size.z * (float(at.z) - float(_numChunks.z - 1) / 2)};
        GameObject& part = makePart(fmt::format("EggChunk ({},{},{})", at.x, at.y, at.z));
        _chunks.push_back(std::make_unique<EggTerrainChunk>(at, centre, size, part));
        _chunks.back()->SetMaterials(materials);
    }

    _batchedMesh = std::make_shared<Mesh>();
    _batchedMesh->name = "EggTerrain_Batched";
    _batchedRenderer = makePart("EggTerrain_Batched").Add<MeshRenderer>();
    _batchedRenderer->mesh = _batchedMesh;
    _batchedRenderer->materials = materials;
    _batchedRenderer->renderingLayers = 1 << 3;
}

void EggTerrain::ComputeDensity() {
    _meshJobs.clear(); // they read what is made anew here
    if (_typeRegistry) _typeRegistry->SetVeinShift(WorldSeed::VeinShift());
    _field.Generate(_shape, _typeRegistry.Get());
    MarkDensityChanged();
}

ChunkMesh EggTerrain::MakeMesh(const std::vector<float>& density, int chunk) const {
    return ChunkMesh::Make(MakeChunkSurface(_field, density, chunk, _stillness),
                           _batchedRenderer->materials.size(), _useFlatShading);
}

// At once, on all workers.
void EggTerrain::BuildChunks(std::span<const int> chunks) {
    std::vector<ChunkMesh> meshes(chunks.size());
    ParallelFor(int(chunks.size()),
                [&](int i) { meshes[size_t(i)] = MakeMesh(_field.density, chunks[size_t(i)]); });
    for (size_t i = 0; i < chunks.size(); ++i) {
        EggTerrainChunk& chunk = *_chunks[size_t(chunks[i])];
        ++chunk.meshGeneration;
        chunk.SetMesh(std::move(meshes[i]));
    }
}

Routine EggTerrain::BuildInGroups(std::vector<int> chunks, Progress onProgress) {
    size_t group = size_t(std::max(_initialChunksPerFrame, 1));
    for (size_t done = 0; done < chunks.size();) {
        size_t count = std::min(group, chunks.size() - done);
        BuildChunks(std::span(chunks).subspan(done, count));
        done += count;
        if (onProgress) onProgress(float(done) / float(chunks.size()));
        if (count == group) co_await NextFrame{};
    }
}

void EggTerrain::Update() {
    if (_batchStale && _batchedRenderer->IsEnabled()) RebuildBatch();
    TakeMeshes();
    StartMeshes();
}

bool EggTerrain::IsMeshComing(int chunk) const {
    return _dirtyTerrainChunks.Contains(chunk) ||
           std::any_of(_meshJobs.begin(), _meshJobs.end(), [&](auto& job) { return job.chunk == chunk; });
}

// In the background, from a copy of the field as it is now.
void EggTerrain::StartMeshes() {
    if (_dirtyTerrainChunks.Empty()) return;
    auto density = std::make_shared<const std::vector<float>>(_field.density);
    int started = 0;
    for (int chunk : _dirtyTerrainChunks) {
        if (_maxChunkRebuildsPerFrame > 0 && started++ == _maxChunkRebuildsPerFrame) break;
        _dirtyTerrainChunks.Erase(chunk);
        auto mesh = std::make_shared<ChunkMesh>();
        _meshJobs.push_back({chunk, ++_chunks[size_t(chunk)]->meshGeneration, mesh,
                             Job([this, density, chunk, mesh] { *mesh = MakeMesh(*density, chunk); })});
    }
}

void EggTerrain::TakeMeshes() {
    std::erase_if(_meshJobs, [&](MeshJob& job) {
        if (!job.job.IsDone()) return false;
        EggTerrainChunk& chunk = *_chunks[size_t(job.chunk)];
        if (job.job.Failed())
            LogError("[EggTerrain] no mesh for chunk {}: {}", job.chunk, job.job.Error());
        else if (chunk.meshGeneration == job.generation)
            chunk.SetMesh(std::move(*job.mesh));
        return true;
    });
}

void EggTerrain::RebuildBatch() {
    _batchStale = !_batchedRenderer->IsEnabled();
    if (_batchStale) return;

    Mesh& batch = *_batchedMesh;
    batch.positions.clear(), batch.normals.clear(), batch.uv[0].clear();
    batch.indices.clear(), batch.subMeshes.clear();
    size_t types = _batchedRenderer->materials.size();
    std::vector<std::vector<uint32_t>> triangles(types);
    int batched = 0;
    for (auto& chunk : _chunks) {
        if (chunk->modified || !chunk->HasVertices()) continue;
        const Mesh& mesh = chunk->GetMesh();
        uint32_t first = uint32_t(batch.positions.size());
        for (int part = 0; part < chunk->SubmeshCount(); ++part) {
            auto& to = triangles[std::min(size_t(chunk->SubmeshType(part)), types - 1)];
            SubMesh from = mesh.subMeshes[size_t(part)];
            for (uint32_t i = 0; i < from.indexCount; ++i)
                to.push_back(first + mesh.indices[from.firstIndex + i]);
        }
        batch.positions.insert(batch.positions.end(), mesh.positions.begin(), mesh.positions.end());
        batch.normals.insert(batch.normals.end(), mesh.normals.begin(), mesh.normals.end());
        batch.uv[0].insert(batch.uv[0].end(), mesh.uv[0].begin(), mesh.uv[0].end());
        chunk->SetRendererEnabled(false);
        ++batched;
    }
    for (auto& part : triangles) {
        batch.subMeshes.push_back({uint32_t(batch.indices.size()), uint32_t(part.size())});
        batch.indices.insert(batch.indices.end(), part.begin(), part.end());
    }
    batch.Changed();
    if (_debugTimings)
        LogInfo("[EggTerrain] Batch: {} unmodified chunks combined ({} sub-meshes), {} individual", batched,
                types, int(_chunks.size()) - batched);
}

float EggTerrain::VoxelEdgeWorld() const {
    Vector3Int cells{std::max(_field.textureSize.x - 1, 1), std::max(_field.textureSize.y - 1, 1),
                     std::max(_field.textureSize.z - 1, 1)};
    Vector3 size = _field.boundsSize;
    float edge = Max(size.x / float(cells.x), Max(size.y / float(cells.y), size.z / float(cells.z)));
    return edge * transform.WorldScale().x;
}

// By the count of samples, not of cells, as brushes have it.
float EggTerrain::VoxelVolume() const {
    Vector3 size = _field.boundsSize;
    Vector3Int samples = _field.textureSize;
    return size.x / float(samples.x) * (size.y / float(samples.y)) * (size.z / float(samples.z));
}
