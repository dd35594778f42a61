#include "game/terrain/TerrainSurface.h"

#include "engine/base/Log.h"
#include "engine/jobs/Workers.h"
#include "engine/objects/GameObject.h"
#include "engine/render/MeshRenderer.h"
#include "game/audio/HitSurfaceTag.h"
#include "game/terrain/TerrainField.h"

#include <algorithm>

TerrainSurface::TerrainSurface(const TerrainField& field, Look look, Transform& parent)
    : _field(field), _look(std::move(look)), _batchedMesh(std::make_shared<Mesh>()) {
    auto makePart = [&](std::string name) -> GameObject& {
        GameObject& part = GameObject::Create(std::move(name), &parent);
        part.transform.SetLocalPose({}, {});
        part.SetLayer(parent.gameObject.Layer());
        HitSurfaceTag::Add(part, SurfaceType::Terrain);
        return part;
    };
    Vector3Int count = field.numChunks;
    Vector3 size{field.boundsSize.x / float(count.x), field.boundsSize.y / float(count.y),
                 field.boundsSize.z / float(count.z)};
    for (int i = 0; i < field.ChunkCount(); ++i) {
        Vector3Int at = field.ChunkAt(i);
        Vector3 centre =
            size * Vector3{float(at.x) - float(count.x - 1) / 2, float(at.y) - float(count.y - 1) / 2,
                           float(at.z) - float(count.z - 1) / 2};
        GameObject& part = makePart(fmt::format("EggChunk ({},{},{})", at.x, at.y, at.z));
        _chunks.push_back(std::make_unique<EggTerrainChunk>(at, centre, size, part));
        _chunks.back()->SetMaterials(_look.materials);
    }

    _batchedMesh->name = "EggTerrain_Batched";
    _batchedRenderer = makePart("EggTerrain_Batched").Add<MeshRenderer>();
    _batchedRenderer->mesh = _batchedMesh;
    _batchedRenderer->materials = _look.materials;
    _batchedRenderer->renderingLayers = 1 << 3;
}

std::vector<int> TerrainSurface::ModifiedChunks() const {
    std::vector<int> modified;
    for (size_t i = 0; i < _chunks.size(); ++i)
        if (_chunks[i]->modified) modified.push_back(int(i));
    return modified;
}

bool TerrainSurface::IsNear(int index, Vector3 centre, float radius) const {
    const EggTerrainChunk& chunk = *_chunks[size_t(index)];
    Vector3 nearest = Bounds::Around(chunk.centre, chunk.size).ClosestPoint(centre);
    return (nearest - centre).SqrLength() < radius * radius;
}

void TerrainSurface::SetModified(int index, bool modified) {
    EggTerrainChunk& chunk = *_chunks[size_t(index)];
    if (std::exchange(chunk.modified, modified) == modified) return;
    chunk.SetRendererEnabled(true); // until the others have been joined again
    _batchStale = true;
}

ChunkSurface TerrainSurface::Make(int chunk, int onlyLayer) const {
    return MakeChunkSurface(_field, _field.density, chunk, _look.stillness, onlyLayer);
}

ChunkMesh TerrainSurface::MakeMesh(const std::vector<float>& density, int chunk) const {
    return ChunkMesh::Make(MakeChunkSurface(_field, density, chunk, _look.stillness), _look.useFlatShading);
}

void TerrainSurface::SetMesh(EggTerrainChunk& chunk, ChunkMesh mesh) {
    chunk.SetMesh(std::move(mesh));
    _batchStale |= !chunk.modified;
}

void TerrainSurface::Build(std::span<const int> chunks) {
    std::vector<ChunkMesh> meshes(chunks.size());
    ParallelFor(int(chunks.size()),
                [&](int i) { meshes[size_t(i)] = MakeMesh(_field.density, chunks[size_t(i)]); });
    for (size_t i = 0; i < chunks.size(); ++i) {
        EggTerrainChunk& chunk = *_chunks[size_t(chunks[i])];
        ++chunk.meshGeneration;
        SetMesh(chunk, std::move(meshes[i]));
    }
}

bool TerrainSurface::IsComing(int chunk) const {
    return _dirtyChunks.Contains(chunk) ||
           std::any_of(_coming.begin(), _coming.end(), [&](auto& coming) { return coming.chunk == chunk; });
}

void TerrainSurface::Cancel() {
    _job = {};
    _coming.clear();
    _dirtyChunks.Clear();
}

// Meshes that were begun together also appear together, so that no gaps open between neighbours.
void TerrainSurface::Update(int mostRebuilds) {
    if (_job.IsDone()) {
        TakeMeshes();
        StartMeshes(mostRebuilds);
    }
    if (_batchStale && _batchedRenderer->IsEnabled()) RebuildBatch();
}

void TerrainSurface::TakeMeshes() {
    if (_job.Failed()) LogError("[EggTerrain] no new meshes for {} chunks: {}", _coming.size(), _job.Error());
    for (Coming& coming : _coming) {
        EggTerrainChunk& chunk = *_chunks[size_t(coming.chunk)];
        bool isLatest = chunk.meshGeneration == coming.generation; // otherwise it has been rebuilt since
        if (isLatest && coming.mesh.mesh) SetMesh(chunk, std::move(coming.mesh));
    }
    _job = {};
    _coming.clear();
}

// The field can change while they are made, so they are made from a copy.
void TerrainSurface::StartMeshes(int most) {
    if (_dirtyChunks.Empty()) return;
    _density = _field.density;
    for (int chunk : _dirtyChunks) {
        if (most > 0 && int(_coming.size()) == most) break;
        _dirtyChunks.Erase(chunk);
        _coming.push_back({chunk, ++_chunks[size_t(chunk)]->meshGeneration, {}});
    }
    _job = Job([this] {
        ParallelFor(int(_coming.size()), [this](int i) {
            Coming& coming = _coming[size_t(i)];
            coming.mesh = MakeMesh(_density, coming.chunk);
        });
    });
}

void TerrainSurface::RebuildBatch() {
    _batchStale = false;
    Mesh& batch = *_batchedMesh;
    batch.positions.clear(), batch.normals.clear(), batch.uv[0].clear();
    batch.indices.clear(), batch.subMeshes.clear();
    std::vector<std::vector<uint32_t>> triangles(_look.materials.size());
    for (auto& chunk : _chunks) {
        if (chunk->modified || !chunk->HasVertices()) continue;
        const Mesh& mesh = chunk->GetMesh();
        uint32_t first = uint32_t(batch.positions.size());
        for (int part = 0; part < chunk->SubmeshCount(); ++part) {
            auto& to = triangles[size_t(chunk->SubmeshType(part))];
            SubMesh from = mesh.subMeshes[size_t(part)];
            for (uint32_t i = 0; i < from.indexCount; ++i)
                to.push_back(first + mesh.indices[from.firstIndex + i]);
        }
        batch.positions.insert(batch.positions.end(), mesh.positions.begin(), mesh.positions.end());
        batch.normals.insert(batch.normals.end(), mesh.normals.begin(), mesh.normals.end());
        batch.uv[0].insert(batch.uv[0].end(), mesh.uv[0].begin(), mesh.uv[0].end());
        chunk->SetRendererEnabled(false);
    }
    for (auto& part : triangles) {
        batch.subMeshes.push_back({uint32_t(batch.indices.size()), uint32_t(part.size())});
        batch.indices.insert(batch.indices.end(), part.begin(), part.end());
    }
    batch.Changed();
}

void TerrainSurface::DrawChunksApart() {
    _batchedRenderer->SetEnabled(false);
    for (auto& chunk : _chunks) chunk->SetRendererEnabled(true);
}

void TerrainSurface::SetForceRenderingOff(bool off) {
    for (auto& chunk : _chunks) chunk->SetForceRenderingOff(off);
    _batchedRenderer->forcedOff = off;
}
