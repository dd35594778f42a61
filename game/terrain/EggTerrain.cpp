/*
 * Sets up the egg's flesh and keeps its meshes up to date. A routine waits for the world's seed,
 * lays out the field, fills it with density and builds the chunks in groups spread over frames,
 * then lets the contents and the membrane follow. The field holds the data, while the surface
 * works from a reference to it and makes the meshes. Later changes reach the meshes through
 * Update, which passes a limit per frame. Until the surface exists, the accessors that need it
 * return empty results or do nothing.
 */
#include "game/terrain/EggTerrain.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/session/WorldSeed.h"
#include "game/terrain/EggContents.h"
#include "game/terrain/EggMembrane.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/TerrainSurface.h"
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

// Background work still reads the registry, which is destroyed too.
void EggTerrain::OnDestroy() {
    if (_surface) _surface->Cancel();
}

Routine EggTerrain::InitializeRoutine() {
    // Veins depend on the world's seed, which the session chooses and its clients are told.
    while (!WorldSeed::IsKnown()) {
        // While a session is active, the loop keeps waiting for its seed. Without one, nobody
        // would supply it, so seed 0 is set here to let the setup go on.
        if (!NetworkServer::IsActive() && !NetworkClient::IsActive()) {
            LogWarning("[EggTerrain] No network session for world seed, using legacy egg");
            WorldSeed::Set(0, true);
            break;
        }
        co_await NextFrame{};
    }
    auto start = std::chrono::steady_clock::now();
    if (!_eggMesh) _eggMesh = gameObject.Get<EggMeshGenerator>();

    // The field's box around the egg, and the flesh in it
    float radius = _eggMesh->Radius(), height = _eggMesh->Height();
    // Half the box's size, so height is measured from the middle like radius. A radius of 5 with a
    // padding of 1 gives 6 here and a box 12 wide.
    Vector3 half{radius + _boundsPadding, height + _boundsPadding, radius + _boundsPadding};
    // Keeps the end of the blend above its start, so its width can't be zero or negative: a start
    // of 0.3 and an end of 0.2 become 0.3 and 0.35.
    constexpr float MinBlendWidth = 0.05f;
    _shape = {.radius = radius - _surfacePadding,
              .height = height - _surfacePadding,
              .sharpness = _eggMesh->Sharpness(),
              .thickness = _terrainThickness,
              .sphereBlendStart = _sphereBlendStart,
              .sphereBlendEnd = Max(_sphereBlendEnd, _sphereBlendStart + MinBlendWidth)};
    // The order matters: the surface is created for a field that already has its layout, and
    // ComputeDensity uses the surface without checking for null.
    _field.isoLevel = _isoLevel;
    _field.Layout(half * 2, _numChunks, _numPointsPerAxis);
    CreateSurface();
    ComputeDensity();

    std::vector<int> all(size_t(_field.ChunkCount()));
    std::iota(all.begin(), all.end(), 0);
    co_await BuildInGroups(all, [this](float progress) { _progress = progress; });

    // Contents come after all chunks were built once, and the membrane only after the contents'
    // routine has finished.
    _depositManager = gameObject.Get<EggContents>();
    if (_depositManager) co_await _depositManager->InitializeRoutine(*this);
    if (auto* membrane = gameObject.Get<EggMembrane>())
        membrane->Generate(*_eggMesh, _surfacePadding, _terrainThickness);

    if (_debugTimings) {
        std::chrono::duration<double, std::milli> taken = std::chrono::steady_clock::now() - start;
        LogInfo("[EggTerrain] Init: {:.0f} ms, {} chunks", taken.count(), all.size());
    }
    _progress = 1;
    // Set last, so nobody who waits for IsInitialized sees a terrain whose contents are still
    // being placed.
    _initialized = true;
}

void EggTerrain::CreateSurface() {
    TerrainSurface::Look look{.materials = {_material}, .useFlatShading = _useFlatShading};
    look.stillness.blend = _motionBlendVoxels;
    if (_typeRegistry && _typeRegistry->TypeCount() > 0) {
        look.materials = _typeRegistry->GetMaterials();
        // Turns motion into its opposite: a vertexMotion of 0.25 gives a stillness of 0.75, and
        // values above 1 give 0. Empty registry slots keep the default.
        for (int i = 0; i < _typeRegistry->TypeCount(); ++i)
            if (auto& type = _typeRegistry->GetType(i))
                look.stillness.ofType[i] = 1 - Clamp01(type->vertexMotion);
    }
    _surface = std::make_unique<TerrainSurface>(_field, std::move(look), transform);
}

void EggTerrain::ComputeDensity() {
    // Background work reads the registry, so it is stopped before the vein shift changes there.
    // The shift in turn has to be set before Generate uses the registry.
    _surface->Cancel();
    if (_typeRegistry) _typeRegistry->SetVeinShift(WorldSeed::VeinShift());
    _field.Generate(_shape, _typeRegistry.Get());
    MarkDensityChanged();
}

// Takes the list by value, because the routine goes on in later frames, when a caller's list might
// be gone.
Routine EggTerrain::BuildInGroups(std::vector<int> chunks, Progress onProgress) {
    // A group of 0 would never advance the loop. With 96 chunks in groups of 6, there are 16
    // groups and 15 waits, and the first report is 6 / 96 = 0.0625.
    size_t group = size_t(std::max(_initialChunksPerFrame, 1));
    for (size_t done = 0; done < chunks.size();) {
        size_t count = std::min(group, chunks.size() - done);
        _surface->Build(std::span(chunks).subspan(done, count));
        done += count;
        if (onProgress) onProgress(float(done) / float(chunks.size()));
        // No wait after the last group, so the caller continues in the same frame.
        if (done < chunks.size()) co_await NextFrame{};
    }
}

void EggTerrain::Update() {
    if (_surface) _surface->Update(_maxChunkRebuildsPerFrame);
}

bool EggTerrain::MeshesSettling() const { return _surface && _surface->IsSettling(); }

std::span<const std::unique_ptr<EggTerrainChunk>> EggTerrain::Chunks() const {
    if (!_surface) return {};
    return _surface->Chunks();
}

void EggTerrain::DrawChunksApart() {
    if (_surface) _surface->DrawChunksApart();
}

// Samples sit on both ends of the box, so 11 samples over 10 units are 10 cells with an edge of 1.
// The longest of the three edges counts, and at least one cell is assumed to avoid dividing by
// zero. Only the x scale is applied, which presumes a uniform one.
float EggTerrain::VoxelEdgeWorld() const {
    Vector3Int cells{std::max(_field.textureSize.x - 1, 1), std::max(_field.textureSize.y - 1, 1),
                     std::max(_field.textureSize.z - 1, 1)};
    Vector3 size = _field.boundsSize;
    float edge = Max(size.x / float(cells.x), Max(size.y / float(cells.y), size.z / float(cells.z)));
    return edge * transform.WorldScale().x;
}

// Divides by the number of samples, not cells, as brushes do.
float EggTerrain::VoxelVolume() const {
    // In local units, unlike VoxelEdgeWorld. Along an axis of 10 units with 11 samples, this takes
    // 10 / 11 = 0.91 rather than 1.
    Vector3 size = _field.boundsSize;
    Vector3Int samples = _field.textureSize;
    return size.x / float(samples.x) * (size.y / float(samples.y)) * (size.z / float(samples.z));
}
