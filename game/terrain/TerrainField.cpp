/*
 * Holds the egg as a grid of samples and converts between sample indices, grid places, local
 * positions and chunks. Layout comes first, since it sizes the arrays that the rest index into.
 * Generate then fills in the densities from the shape, lists the vein clusters near each chunk and
 * works out the types, which need those lists. Later queries combine the stored samples: IsSolidAt
 * blends densities, while TypeBetween and TypeBorder look for types between samples.
 */
#include "game/terrain/TerrainField.h"

#include "engine/base/Latest.h"
#include "engine/jobs/Kernel.h"
#include "game/terrain/TerrainShape.h"
#include "game/terrain/TerrainTypeRegistry.h"

#include <algorithm>
#include <atomic>
#include <fmt/format.h>

void TerrainField::Layout(Vector3 bounds, Vector3Int chunks, int pointsPerChunk) {
    boundsSize = bounds;
    numChunks = chunks;
    numPointsPerAxis = pointsPerChunk;
    int cells = pointsPerChunk - 1;
    // Neighbouring chunks share a layer of samples, so it counts once: 3 chunks of 17 points give
    // 3 * 16 + 1 = 49 samples, not 51.
    textureSize = {chunks.x * cells + 1, chunks.y * cells + 1, chunks.z * cells + 1};
    size_t samples = size_t(textureSize.x) * size_t(textureSize.y) * size_t(textureSize.z);
    density.assign(samples, 0);
    virgin.assign(samples, 0);
    types.assign(samples, 0);
    bands.assign(samples, 0);
    depths.assign(samples, 0);
}

// The reverse of Index. With 10 samples on each axis, index 234 is x = 4 in row 23, which is y =
// 3, z = 2.
Vector3Int TerrainField::VoxelOf(size_t index) const {
    int i = int(index), rows = i / textureSize.x;
    return {i % textureSize.x, rows % textureSize.y, rows / textureSize.y};
}

Vector3Int TerrainField::LocalToVoxel(Vector3 local) const {
    auto place = [](float p, float size, int count) {
        // The clamp brings outside points to the nearest face. On an axis of 8 m with 9 samples,
        // 1.2 becomes 0.65 * 8 = 5.2, so sample 5, which lies at 1 m.
        return RoundToInt(Clamp01((p + size / 2) / size) * float(count - 1));
    };
    return {place(local.x, boundsSize.x, textureSize.x), place(local.y, boundsSize.y, textureSize.y),
            place(local.z, boundsSize.z, textureSize.z)};
}

Vector3 TerrainField::VoxelToLocal(Vector3Int v) const {
    auto place = [](int at, float size, int count) {
        // The max avoids a division by zero on an axis with a single sample.
        return size * (float(at) / float(std::max(count - 1, 1)) - 0.5f);
    };
    return {place(v.x, boundsSize.x, textureSize.x), place(v.y, boundsSize.y, textureSize.y),
            place(v.z, boundsSize.z, textureSize.z)};
}

// Divides by samples, not by the gaps between them, so it is a little below the actual spacing: 8
// m with 9 samples give 0.89 m, while neighbours are 1 m apart.
float TerrainField::MeanVoxel() const {
    return (boundsSize.x / float(textureSize.x) + boundsSize.y / float(textureSize.y) +
            boundsSize.z / float(textureSize.z)) /
           3;
}

bool TerrainField::IsSolidAt(Vector3 local) const {
    struct Place {
        size_t cell;
        float share;
    };
    auto place = [](float p, float size, int count) -> Place {
        float at = Clamp01(p / size + 0.5f) * float(count - 1);
        // On the far face, the last cell is used with a share of 1, so that the corner after it
        // still exists: with 9 samples, `at` = 8 becomes cell 7.
        int cell = std::min(int(at), count - 2);
        return {size_t(cell), at - float(cell)};
    };
    auto [x, s] = place(local.x, boundsSize.x, textureSize.x);
    auto [y, t] = place(local.y, boundsSize.y, textureSize.y);
    auto [z, u] = place(local.z, boundsSize.z, textureSize.z);
    size_t up = size_t(textureSize.x), back = up * size_t(textureSize.y);
    const float* corner = &density[x + up * y + back * z];
    float row[4];
    // Blends the eight corners of the cell: first along x on its four edges, where bit 0 of i
    // chooses the upper y and bit 1 the farther z, then along y, then along z.
    for (size_t i = 0; i < 4; ++i) {
        const float* first = corner + up * (i & 1) + back * (i >> 1);
        row[i] = LerpUnclamped(first[0], first[1], s);
    }
    return LerpUnclamped(LerpUnclamped(row[0], row[1], t), LerpUnclamped(row[2], row[3], t), u) < isoLevel;
}

// The reverse of ChunkIndex, where z runs fastest, then x, then y, unlike the samples. With 3
// chunks on each axis, index 14 is z = 2, x = 1, y = 1.
Vector3Int TerrainField::ChunkAt(int index) const {
    int rows = index / numChunks.z;
    return {rows % numChunks.x, rows / numChunks.x, index % numChunks.z};
}

Vector3Int TerrainField::ChunkOrigin(int index) const {
    Vector3Int chunk = ChunkAt(index);
    int cells = numPointsPerAxis - 1;
    return {chunk.x * cells, chunk.y * cells, chunk.z * cells};
}

int TerrainField::ChunkWith(Vector3Int voxel) const {
    int cells = numPointsPerAxis - 1;
    // A sample on a common face goes to the higher chunk. The min is for the far face: with 16
    // cells per chunk and 3 chunks, sample 48 would otherwise land in chunk 3, which doesn't
    // exist.
    return ChunkIndex({std::min(voxel.x / cells, numChunks.x - 1), std::min(voxel.y / cells, numChunks.y - 1),
                       std::min(voxel.z / cells, numChunks.z - 1)});
}

bool TerrainField::IsVirgin(int chunk) const {
    Vector3Int first = ChunkOrigin(chunk);
    int cells = numPointsPerAxis - 1;
    // Includes the shared faces, so a change to a sample there counts for all chunks that have it.
    return IsVirgin(first, first + Vector3Int{cells, cells, cells});
}

bool TerrainField::IsVirgin(Vector3Int first, Vector3Int last) const {
    for (int z = first.z; z <= last.z; ++z) {
        for (int y = first.y; y <= last.y; ++y) {
            size_t begin = Index({first.x, y, z}), end = Index({last.x, y, z}) + 1;
            // Compares whole runs along x, which lie together in memory. Exact equality works
            // because densities are snapped to the same steps. `end` can be one past the last
            // sample, so it is added to a pointer instead of being used as an index.
            if (!std::equal(&density[begin], &density[0] + end, &virgin[begin])) return false;
        }
    }
    return true;
}

int TerrainField::TypeInBand(int band, float depth, Vector3 p, int chunk) const {
    // The registry asks back whether a cluster of a vein covers the point. Only the given chunk's
    // list is searched, so it must be the chunk that ChunkWith finds for the point.
    return _registry->TypeInBand(band, depth, _shape.Height(p), p, [&](int vein) {
        for (const Lump& lump : _lumps[size_t(chunk)])
            if (lump.vein == vein && lump.lump.Contains(p, lump.spacing)) return true;
        return false;
    });
}

int TerrainField::TypeBetween(Vector3Int a, Vector3Int b, float t) const {
    if (!_registry) return 0;
    Vector3 p = LerpUnclamped(VoxelToLocal(a), VoxelToLocal(b), t);
    // Blends the two stored depths instead of asking the shape again, but looks up the band
    // afresh, since a border between bands can lie between the samples.
    float depth = LerpUnclamped(depths[Index(a)], depths[Index(b)], t);
    return TypeInBand(_registry->CPUBandType(depth, p), depth, p, ChunkWith(LocalToVoxel(p)));
}

float TerrainField::TypeBorder(Vector3Int a, Vector3Int b) const {
    constexpr int Whole = 32; // four halvings leave two units of it
    Vector3Int step = b - a + Vector3Int{1, 1, 1};
    // Each part of the step is -1, 0 or 1, so adding 1 makes it a digit from 0 to 2 and the three
    // digits a number from 0 to 26. Corners farther apart than one cell would hit another sample's
    // entries.
    std::atomic_ref known(_borders[Index(a) * 27 + size_t(step.x + 3 * (step.y + 3 * step.z))]);
    // Relaxed order is enough: threads that find the entry empty at the same time all work out the
    // same value, and no other data depends on it.
    int place = known.load(std::memory_order_relaxed);
    if (place == 0) {
        int low = 0, high = Whole;
        // Halves the range, keeping the first type at the low end. If the type changes at 0.4, the
        // range goes 0-32, 0-16, 8-16, 12-16, 12-14, and the result is 13 / 32 = 0.406.
        while (high - low > 2) {
            int middle = (low + high) / 2;
            (TypeBetween(a, b, float(middle) / Whole) == types[Index(a)] ? low : high) = middle;
        }
        // Between 1 and 31, so a known place is never confused with 0, and neither end is reached
        // even if the type doesn't change.
        place = low + 1;
        known.store(uint8_t(place), std::memory_order_relaxed);
    }
    return float(place) / Whole;
}

void TerrainField::Generate(const TerrainShape& shape, const TerrainTypeRegistry* registry) {
    _shape = shape;
    // Forgets the borders of an earlier egg, which would otherwise be taken as known.
    _borders.assign(SampleCount() * 27, 0);
    _registry = registry && registry->TypeCount() > 0 ? registry : nullptr;
    slope = 1 / Max(shape.radius, 0.001f);

    // The clusters near each chunk, so that nothing has to search all cells around a point for them
    _lumps.assign(size_t(ChunkCount()), {});
    Vector3 margin = Vector3::One() * MeanVoxel();
    // Without a registry, the loop starts at its end, so there are no clusters.
    for (int vein = _registry ? _registry->FirstVeinId() : 8; vein < 8; ++vein) {
        for (auto& lump : _registry->BuildClusterLumps(vein, boundsSize * -0.5f, boundsSize * 0.5f, shape)) {
            Vector3 reach = Vector3::One() * lump.radius + margin;
            // Finds the chunks by the nearest sample, just as TypeBetween does for a point, so
            // that a point within reach finds the cluster in its own chunk's list.
            Vector3Int first = ChunkAt(ChunkWith(LocalToVoxel(lump.centre - reach)));
            Vector3Int last = ChunkAt(ChunkWith(LocalToVoxel(lump.centre + reach)));
            for (int y = first.y; y <= last.y; ++y)
                for (int x = first.x; x <= last.x; ++x)
                    for (int z = first.z; z <= last.z; ++z)
                        _lumps[size_t(ChunkIndex({x, y, z}))].push_back(
                            {vein, _registry->types[size_t(vein)]->clusterSpacing, lump});
        }
    }

    RunKernel(
        [&](Vector3Int voxel) {
            size_t i = Index(voxel);
            Vector3 p = VoxelToLocal(voxel);
            // With a radius of 4 m and an isoLevel of 0, a point 0.1 m outside gets 0.025, which
            // snaps to 102 steps, and from 0.5 m on, the density stays at the limit.
            virgin[i] = density[i] = Snap(shape.SignedDistance(p) * slope + isoLevel);
        },
        {}, textureSize);
    if (_registry) GenerateTypes();
}

// The types take most of the time, because of their depths and noise.
void TerrainField::GenerateTypes() {
    struct Types {
        std::vector<float> depths;
        std::vector<uint8_t> bands, types;
    };
    static Latest<Types> latest;
    auto [size, samples] = std::pair(boundsSize, textureSize);
    // Names what the types are made from. Anything new that they depend on must be added here, or
    // a field could get the types of a different egg.
    std::string madeFrom =
        fmt::format("{} {} {}, {} {} {}, {} {} {} {} {} {}, {}", size.x, size.y, size.z, samples.x, samples.y,
                    samples.z, _shape.radius, _shape.height, _shape.sharpness, _shape.thickness,
                    _shape.sphereBlendStart, _shape.sphereBlendEnd, _registry->Settings());
    auto made = latest.Get(madeFrom, [&] {
        // Copying the field's arrays gives these the right sizes; the kernel then overwrites every
        // sample.
        Types made{depths, bands, types};
        RunKernel(
            [&](Vector3Int voxel) {
                size_t i = Index(voxel);
                Vector3 p = VoxelToLocal(voxel);
                float depth = _shape.Depth(p);
                int band = _registry->CPUBandType(depth, p);
                made.depths[i] = depth;
                made.bands[i] = uint8_t(band);
                made.types[i] = uint8_t(TypeInBand(band, depth, p, ChunkWith(voxel)));
            },
            {}, textureSize);
        return made;
    });
    depths = made->depths, bands = made->bands, types = made->types;
}
