// The egg's part of a saved world.
#pragma once

#include "engine/data/Bytes.h"
#include "game/shell/EggShellSaveData.h"
#include "game/terrain/EggTerrainSaveData.h"

#include <optional>

struct EggSaveData {
    std::optional<EggTerrainSaveData> terrain;
    std::optional<EggShellSaveData> shell;

    // Renumbers the shell's log, even in `shell` itself.
    static EggSaveData CreateSave(std::optional<EggTerrainSaveData> terrain,
                                  std::optional<EggShellSaveData>& shell);

    // JSON, as it is sent.
    std::vector<uint8_t> ToBytes() const { return SerializePart(*this); }
    static EggSaveData FromBytes(std::span<const uint8_t> bytes) {
        return DeserializePart<EggSaveData>(bytes);
    }
    template <class Part>
    static std::vector<uint8_t> SerializePart(const Part& part) {
        std::string json = ToJson(part);
        return {json.begin(), json.end()};
    }
    template <class Part>
    static Part DeserializePart(std::span<const uint8_t> bytes) {
        return FromJson<Part>(AsText(bytes), "egg");
    }

    RECORD(EggSaveData);
};
