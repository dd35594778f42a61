/*
 * Converts a scaffold to the bytes of its JSON text and back, both through the members listed in
 * the record description.
 */
#include "game/scaffold/ScaffoldSaveData.h"

DESCRIBE_RECORD(ScaffoldSaveData, pieces, nextPieceId)

std::vector<uint8_t> ScaffoldSaveData::ToBytes() const {
    std::string text = ToJson(*this);
    return {text.begin(), text.end()};
}

ScaffoldSaveData ScaffoldSaveData::FromBytes(std::span<const uint8_t> bytes) {
    return FromJson<ScaffoldSaveData>({reinterpret_cast<const char*>(bytes.data()), bytes.size()},
                                      "scaffold");
}
