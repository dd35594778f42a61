// Untouched samples are stored as 0, others as their density: 1 is the densest, and each step adds one. Within a chunk,
// x goes first, then y, then z.
#include "engine/base/Hash.h"
#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/data/Unicode.h"
#include "engine/jobs/Job.h"
#include "game/session/WorldSeed.h"
#include "game/terrain/EggContents.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/TerrainDeltaCodec.h"
#include "game/terrain/TerrainSurface.h"
#include "game/terrain/TerrainTypeRegistry.h"

#include <algorithm>
#include <numeric>

namespace {

// Calls row(first sample, count) for each row of a chunk's samples.
template <class Row>
void ForEachRowOf(const TerrainField& field, int chunk, Row&& row) {
    Vector3Int first = field.ChunkOrigin(chunk);
    for (int z = 0; z < field.numPointsPerAxis; ++z)
        for (int y = 0; y < field.numPointsPerAxis; ++y)
            row(field.Index(first + Vector3Int{0, y, z}), size_t(field.numPointsPerAxis));
}

// The added 1 keeps 0 free for untouched samples. A density of 0 in a changed sample becomes
// StepsToLimit + 1. A sample that has healed back to exactly its virgin value counts as untouched
// again.
uint16_t ToDelta(float density, float virgin) {
    if (density == virgin) return 0;
    return uint16_t(RoundToInt(density / TerrainField::Step) + TerrainField::StepsToLimit + 1);
}
// The reverse of ToDelta. Snapping puts the product back on the grid of steps, so that a loaded
// density equals the saved one bit for bit.
float FromDelta(uint32_t delta, float virgin) {
    if (delta == 0) return virgin;
    return TerrainField::Snap((float(delta) - float(TerrainField::StepsToLimit + 1)) * TerrainField::Step);
}
}

// Condenses what the untouched egg is made from into one hash: grid, bounds, shape, type rules and
// vein shift. The order and format of the values are part of the result, so changing them makes
// ReadDeltas warn about existing saves.
std::string EggTerrain::BaselineHash() const {
    std::string text =
        fmt::format("{},{},{};", _field.textureSize.x, _field.textureSize.y, _field.textureSize.z);
    auto add = [&](std::initializer_list<float> values) {
        for (float value : values) text += FormatValue(value) + ";";
    };
    add({_field.boundsSize.x, _field.boundsSize.y, _field.boundsSize.z});
    if (_eggMesh) add({_eggMesh->Height(), _eggMesh->Radius(), _eggMesh->Sharpness()});
    add({_surfacePadding, _terrainThickness});
    if (_typeRegistry && _typeRegistry->TypeCount() > 0) {
        text += fmt::format("{},{};", _typeRegistry->TypeCount(), _typeRegistry->BoundaryCount());
        for (size_t i = 1; i < _typeRegistry->types.size(); ++i) {
            const TerrainType* type = _typeRegistry->types[i].get();
            // A gap in the list leaves its own mark, so that the same types in other places give
            // another hash.
            if (type)
                add({type->depthThreshold, type->boundaryNoiseFrequency, type->boundaryNoiseAmplitude});
            else
                text += "null;";
        }
    }
    // For an unknown or legacy seed nothing is added, so both give the same hash as far as the
    // seed is concerned.
    if (WorldSeed::IsKnown() && !WorldSeed::IsLegacy()) add({WorldSeed::VeinShift()});
    // The hash runs over UTF-16 text. Hashing the string's own bytes would give other values.
    return fmt::format("{:08x}", Fnv1a32(ToUtf16(text)));
}

// Block k of the result belongs to chunks[k], not to chunk k. With 1728 samples per chunk and the
// chunks {7, 30}, those of chunk 30 start at 1728. Each job writes to its own block, so the jobs
// need no lock.
EggTerrain::SmallDeltas EggTerrain::BakeDeltas(std::span<const int> chunks) const {
    auto samples = size_t(_field.PointsPerChunkCubed());
    SmallDeltas deltas(chunks.size() * samples);
    ParallelFor(int(chunks.size()), [&](int k) {
        uint16_t* delta = &deltas[size_t(k) * samples];
        ForEachRowOf(_field, chunks[size_t(k)], [&](size_t first, size_t count) {
            for (size_t i = first; i < first + count; ++i)
                *delta++ = ToDelta(_field.density[i], _field.virgin[i]);
        });
    });
    return deltas;
}

std::string EggTerrain::PackDeltas(const SmallDeltas& deltas) {
    // The samples are kept in 16 bits until here, and widened to the 32 bits of Deltas for
    // packing.
    return TerrainDeltaCodec::Pack(Deltas(deltas.begin(), deltas.end()));
}

// Fills in everything but the deltas. The terrain must not change between this and BakeDeltas, or
// the chunk list and the samples would come from different states.
EggTerrainSnapshot EggTerrain::StartSnapshot() const {
    EggTerrainSnapshot snapshot{_field.numPointsPerAxis, _field.numChunks, BaselineHash(), {}, {}};
    if (_initialized) snapshot.chunkIndices = _surface->ModifiedChunks();
    return snapshot;
}

EggTerrainSnapshot EggTerrain::CaptureSnapshot() const {
    EggTerrainSnapshot snapshot = StartSnapshot();
    // Bakes and packs before it returns. The two methods below put off the packing.
    snapshot.deltas = PackDeltas(BakeDeltas(snapshot.chunkIndices));
    return snapshot;
}

// The samples are copied during the call, so later digs don't get into the save. Only the packing
// runs in the background. The pointer that onComplete receives is valid just during that call, and
// is null if packing failed.
void EggTerrain::GetSaveDataAsync(std::function<void(EggTerrainSaveData*)> onComplete) const {
    EggTerrainSaveData data{SnapshotFormat, StartSnapshot()};
    // With nothing dug there is nothing to pack, so the caller gets its answer before this method
    // returns.
    if (data.snapshot.chunkIndices.empty()) return onComplete(&data);

    // A second try packs the same deltas; joiners receive later edits separately.
    auto deltas = std::make_shared<const SmallDeltas>(BakeDeltas(data.snapshot.chunkIndices));
    RunInBackground(
        *this, [deltas] { return PackDeltas(*deltas); },
        [data, deltas, onComplete = std::move(onComplete)](std::string* packed) mutable {
            // A null result means that the background job delivered nothing, so the packing is
            // repeated here. If that throws too, the caller still gets an answer.
            try {
                data.snapshot.deltas = packed ? std::move(*packed) : PackDeltas(*deltas);
            } catch (const std::exception& error) {
                LogError("[EggTerrain] Snapshot compression failed: {}", error.what());
                return onComplete(nullptr);
            }
            onComplete(&data);
        });
}

// Copies the samples now and packs them when the returned function is called. That function uses
// its own copies and not the terrain, so it gives the state at the time of this call.
std::function<EggTerrainSaveData()> EggTerrain::CaptureSaveData() const {
    EggTerrainSaveData data{SnapshotFormat, StartSnapshot()};
    return [data, deltas = BakeDeltas(data.snapshot.chunkIndices)]() mutable {
        data.snapshot.deltas = PackDeltas(deltas);
        return data;
    };
}

// No value means that the snapshot can't be used, while empty deltas mean an egg without any digs.
// Everything is checked before the field changes, so a refused snapshot leaves the terrain as it
// was.
std::optional<EggTerrain::Deltas> EggTerrain::ReadDeltas(const EggTerrainSnapshot& snapshot) const {
    if (!snapshot.HasContent()) return Deltas();
    if (snapshot.pointsPerChunk != _field.numPointsPerAxis || snapshot.numChunks != _field.numChunks) {
        auto grid = [](Vector3Int n) { return fmt::format("({}, {}, {})", n.x, n.y, n.z); };
        LogError("[EggTerrain] Saved terrain was written at {} chunks / {} points per axis, but this build "
                 "uses {} / {}",
                 grid(snapshot.numChunks), snapshot.pointsPerChunk, grid(_field.numChunks),
                 _field.numPointsPerAxis);
        return {};
    }
    for (int chunk : snapshot.chunkIndices) {
        if (chunk >= 0 && chunk < _field.ChunkCount()) continue;
        LogError("[EggTerrain] Saved terrain references missing chunk {}", chunk);
        return {};
    }
    // A different baseline is no reason to refuse: changed samples are stored as densities of
    // their own, and untouched ones take the present virgin value.
    if (std::string current = BaselineHash();
        !snapshot.baselineHash.empty() && snapshot.baselineHash != current)
        LogWarning("[EggTerrain] Saved terrain baseline mismatch ({} vs {})", snapshot.baselineHash, current);
    // Counted in 64 bits, because 3,000,000 chunks of 1728 samples make 5,184,000,000, too many
    // for the int that Unpack takes. The limit of twice the chunk count leaves room for chunks
    // that are listed twice.
    uint64_t expected = snapshot.chunkIndices.size() * uint64_t(_field.PointsPerChunkCubed());
    if (snapshot.chunkIndices.size() > 2 * size_t(_field.ChunkCount()) || expected > INT32_MAX) return {};
    return TerrainDeltaCodec::Unpack(snapshot.deltas, int(expected));
}

// Restores the untouched egg, then applies the snapshot. If it lists a chunk twice, the first one counts.
void EggTerrain::ApplyDeltas(std::span<const int> chunks, const Deltas& deltas) {
    // Chunks that were dug but aren't in the snapshot must become virgin again, so the whole field
    // is reset and not just the listed chunks.
    _field.density = _field.virgin;
    // All marks have to be cleared first, because the loop below uses them to recognise a chunk
    // that it has already restored.
    for (int chunk : _surface->ModifiedChunks()) _surface->SetModified(chunk, false);
    size_t perChunk = size_t(_field.PointsPerChunkCubed());
    for (size_t k = 0; k < deltas.size() / perChunk; ++k) {
        if (_surface->Chunks()[size_t(chunks[k])]->modified) continue;
        _surface->SetModified(chunks[k], true);
        // The position follows from k, so a skipped duplicate doesn't shift the blocks after it.
        const uint32_t* delta = &deltas[k * perChunk];
        ForEachRowOf(_field, chunks[k], [&](size_t first, size_t count) {
            for (size_t i = first; i < first + count; ++i)
                _field.density[i] = FromDelta(*delta++, _field.virgin[i]);
        });
    }
    _operationCount = 0;
    MarkDensityChanged();
}

// The field changes before the first wait, and only the meshes take several frames. The flag
// behind restored has to outlive the routine, as it is set at the very end.
Routine EggTerrain::RestoreSnapshotAsync(EggTerrainSnapshot snapshot, Progress onProgress, bool* restored) {
    if (restored) *restored = false;
    if (onProgress) onProgress(0);
    auto deltas = _surface ? ReadDeltas(snapshot) : std::nullopt;
    if (!deltas) {
        if (onProgress) onProgress(1);
        co_return;
    }

    // Remembered before the marks are cleared, since chunks that return to virgin need new meshes
    // as well.
    std::vector<int> before = _surface->ModifiedChunks();
    ApplyDeltas(snapshot.chunkIndices, *deltas);
    std::vector<int> after = _surface->ModifiedChunks();
    {
        // Rebuilds the meshes of all of them, and of their neighbours, which use samples beyond the seam.
        WhileTrue replaying(_isReplaying);
        OrderedSet<int> stale;
        for (auto& chunks : {after, before}) {
            for (int chunk : chunks) {
                // Adds the chunk and its neighbours, also the diagonal ones. An inner chunk adds
                // 27, one in a corner of a larger grid 8. The set keeps those that overlap from
                // being built twice.
                Vector3Int at = _field.ChunkAt(chunk);
                for (int y = std::max(at.y - 1, 0); y <= std::min(at.y + 1, _numChunks.y - 1); ++y)
                    for (int x = std::max(at.x - 1, 0); x <= std::min(at.x + 1, _numChunks.x - 1); ++x)
                        for (int z = std::max(at.z - 1, 0); z <= std::min(at.z + 1, _numChunks.z - 1); ++z)
                            stale.Add(_field.ChunkIndex({x, y, z}));
            }
        }
        std::vector<int> rebuilt;
        for (int chunk : stale) rebuilt.push_back(chunk);
        co_await BuildInGroups(std::move(rebuilt), onProgress);
    }
    if (_depositManager) _depositManager->CheckAllDeposits();
    if (_debugTimings)
        LogInfo("[EggTerrain] Restored {} dug chunk(s), reverted {} to virgin", after.size(),
                std::count_if(before.begin(), before.end(), [&](int chunk) {
                    // A binary search needs ascending order, so this relies on ModifiedChunks
                    // listing the chunks that way.
                    return !std::binary_search(after.begin(), after.end(), chunk);
                }));
    if (restored) *restored = true;
    if (onProgress) onProgress(1);
}

// Makes the egg anew from its shape, unlike an empty snapshot, which goes back to the virgin
// values already there.
void EggTerrain::ResetToInitialState() {
    if (!_surface) return;
    _isReplaying = false;
    _operationCount = 0;
    ComputeDensity(); // the world's seed may have changed
    // Takes all chunks and not just the modified ones, because with another seed any of them may
    // look different.
    std::vector<int> all(size_t(_field.ChunkCount()));
    std::iota(all.begin(), all.end(), 0);
    for (int chunk : all) _surface->SetModified(chunk, false);
    _surface->Build(all);
}
