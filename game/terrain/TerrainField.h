// The egg's flesh as samples on a grid: how dense it is and of what type. Every peer has the same field, to the last
// bit.
//
// A sample's density is roughly the distance to the nearest surface, negative inside flesh, in units of the egg's
// radius. It is rounded to whole steps within narrow limits, so that a healing sample really reaches its untouched
// value, and the differences from the untouched field are small integers.
//
// The grid fills a box around the egg's centre, with samples on all its faces, x first, then y, then z. It is divided
// into chunks for meshes and saves; neighbours share the samples on their common face.
#pragma once

#include "game/terrain/TerrainShape.h"
#include "game/terrain/TerrainTypeRegistry.h"

#include <cstdint>
#include <vector>

struct TerrainField {
    static constexpr float Limit = 0.125f; // for densities, in both directions
    static constexpr int StepsToLimit = 512;
    static constexpr float Step = Limit / StepsToLimit;
    static float Snap(float density) {
        return float(RoundToInt(Clamp(density, -Limit, Limit) * (1 / Step))) * Step;
    }

    Vector3 boundsSize;
    Vector3Int textureSize; // samples on each axis
    Vector3Int numChunks;
    int numPointsPerAxis = 0; // samples along a chunk's edge
    float isoLevel = 0;       // samples below it are solid

    std::vector<float> density, virgin; // the current and the original density
    std::vector<uint8_t> types;
    std::vector<uint8_t> bands; // the types without veins
    std::vector<float> depths;  // within the flesh, 0 to 1

    float slope = 1; // density per metre

    void Layout(Vector3 bounds, Vector3Int chunks, int pointsPerChunk);
    // Fills in the untouched egg. The registry must outlive the field; it can be null.
    void Generate(const TerrainShape& shape, const TerrainTypeRegistry* registry);
    int TypeBetween(Vector3Int a, Vector3Int b, float t) const; // on the way between two samples
    // How far the first sample's type reaches towards another corner of the same cell, from 0 to 1
    float TypeBorder(Vector3Int a, Vector3Int b) const;

    size_t SampleCount() const { return density.size(); }
    size_t Index(Vector3Int v) const {
        return size_t(v.x) + size_t(textureSize.x) * (size_t(v.y) + size_t(textureSize.y) * size_t(v.z));
    }
    Vector3Int VoxelOf(size_t index) const;
    Vector3Int LocalToVoxel(Vector3 local) const; // the nearest sample, even from outside
    Vector3 VoxelToLocal(Vector3Int voxel) const;
    bool IsOnFace(Vector3Int v) const { // of the box, which is always air
        return v.x == 0 || v.y == 0 || v.z == 0 || v.x == textureSize.x - 1 || v.y == textureSize.y - 1 ||
               v.z == textureSize.z - 1;
    }
    float MeanVoxel() const; // the size that brushes and volumes use
    bool IsSolid(size_t index) const { return density[index] < isoLevel; }
    bool IsSolidAt(Vector3 local) const; // between samples, following the surface

    int ChunkCount() const { return numChunks.x * numChunks.y * numChunks.z; }
    int ChunkIndex(Vector3Int chunk) const {
        return chunk.z + numChunks.z * (chunk.x + numChunks.x * chunk.y);
    }
    Vector3Int ChunkAt(int index) const;
    Vector3Int ChunkOrigin(int index) const; // its first sample
    int ChunkWith(Vector3Int voxel) const;   // the last of the chunks that share it
    int PointsPerChunkCubed() const { return numPointsPerAxis * numPointsPerAxis * numPointsPerAxis; }
    bool IsVirgin(int chunk) const;
    bool IsVirgin(Vector3Int first, Vector3Int last) const; // the box between these samples

private:
    void GenerateTypes();
    int TypeInBand(int band, float depth, Vector3 local, int chunk) const;

    TerrainShape _shape;
    const TerrainTypeRegistry* _registry = nullptr;
    struct Lump {
        int vein;
        float spacing;
        TerrainTypeRegistry::ClusterLump lump;
    };
    std::vector<std::vector<Lump>> _lumps; // the ones that reach into each chunk
    // Cached results of TypeBorder, for each sample and each of the 27 steps from it. 0 is unknown. Chunks that are
    // meshed at the same time share it.
    mutable std::vector<uint8_t> _borders;
};
