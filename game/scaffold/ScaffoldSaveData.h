// A whole scaffold, as stored in worlds and sent to joiners.
#pragma once

#include "game/scaffold/ScaffoldPieceData.h"

struct ScaffoldSaveData {
    std::vector<ScaffoldPieceData> pieces;
    int nextPieceId = 0;

    std::vector<uint8_t> ToBytes() const;                              // JSON
    static ScaffoldSaveData FromBytes(std::span<const uint8_t> bytes); // throws JsonError

    RECORD(ScaffoldSaveData);
};
