#include "game/terrain/EggTerrainSaveData.h"

DESCRIBE_RECORD(EggTerrainSnapshot, pointsPerChunk, numChunks, baselineHash, chunkIndices, deltas)
DESCRIBE_RECORD(EggTerrainSaveData, formatVersion, snapshot)
