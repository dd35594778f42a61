// The egg's flesh in saves, and as joiners get it: only the chunks that differ from the untouched egg, which every peer
// can make itself
#pragma once

#include "engine/data/Type.h"

#include <string>
#include <vector>

struct EggTerrainSnapshot {
    int pointsPerChunk = 0;
    Vector3Int numChunks;
    std::string baselineHash; // of the untouched egg that the deltas apply to
    std::vector<int> chunkIndices;
    std::string deltas; // packed, see TerrainDeltaCodec.h: one value per sample for each chunk, 0 is untouched

    bool HasContent() const { return !chunkIndices.empty() && !deltas.empty(); }

    RECORD(EggTerrainSnapshot);
};

struct EggTerrainSaveData {
    int formatVersion = 1;
    EggTerrainSnapshot snapshot;

    RECORD(EggTerrainSaveData);
};
