#include "game/save/SaveSlots.h"

#include "engine/base/Log.h"
#include "engine/data/Files.h"
#include "engine/objects/Peer.h"
#include "game/save/SaveFile.h"
#include "game/session/GameMode.h"
#include "game/session/WorldSeed.h"

#include <filesystem>

DESCRIBE_RECORD(SlotSaveMeta, day, balanceCents, saveVersion)

namespace {
PeerLocal<SaveSlots> s_slots;

// What a world's file says of its seed.
struct SeedHeader {
    int worldSeed = 0;
    bool hasWorldSeed = false;
    RECORD(SeedHeader);
};
DESCRIBE_RECORD(SeedHeader, worldSeed, hasWorldSeed)

std::string PathOf(int slot, const char* ending) {
    const char* prefix = GameMode::IsIncremental() ? "incremental_slot" : "world_slot";
    return fmt::format("{}/{}{}{}", Peer::Current().options.dataFolder, prefix, slot, ending);
}

void TryDelete(const std::string& path) {
    try {
        DeleteFile(path);
    } catch (const std::exception& error) {
        LogError("[SaveSlots] Failed to delete '{}': {}", path, error.what());
    }
}
}

SaveSlots& SaveSlots::Current() { return *s_slots; }

bool SaveSlots::KeepsFiles() { return !Peer::Current().options.dataFolder.empty(); }

std::string SaveSlots::WorldPath(int slot) { return PathOf(slot, ".json"); }
std::string SaveSlots::BaselinePath(int slot) { return PathOf(slot, "_baseline.json"); }
std::string SaveSlots::MetaPath(int slot) { return PathOf(slot, ".meta.json"); }
std::string SaveSlots::RunPath(int slot) { return PathOf(slot, ".run"); }
std::string SaveSlots::TimelapseDir(int slot) { return PathOf(slot, "_timelapse"); }

bool SaveSlots::SlotExists(int slot) { return KeepsFiles() && FileExists(WorldPath(slot)); }

std::optional<SlotSaveMeta> SaveSlots::ReadMeta(int slot) {
    try {
        if (!KeepsFiles() || !FileExists(MetaPath(slot))) return {};
        return FromJson<SlotSaveMeta>(ReadTextFile(MetaPath(slot)), "meta");
    } catch (const std::exception& error) {
        LogError("[SaveSlots] Failed to read meta for slot {}: {}", slot, error.what());
        return {};
    }
}

void SaveSlots::WriteMeta(int slot, const SlotSaveMeta& meta) {
    try {
        ReplaceFile(MetaPath(slot), AsBytes(ToJson(meta)));
    } catch (const std::exception& error) {
        LogError("[SaveSlots] Failed to write meta for slot {}: {}", slot, error.what());
    }
}

bool SaveSlots::IsCompatible(const std::optional<SlotSaveMeta>& meta) {
    return meta && meta->saveVersion == SaveVersion;
}

bool SaveSlots::PrepareSlot(int slot) {
    if (SlotExists(slot)) return false;
    if (KeepsFiles()) DeleteSlot(slot); // what an earlier world left
    return true;
}

void SaveSlots::DeleteSlot(int slot) {
    for (auto path : {&WorldPath, &BaselinePath, &MetaPath, &RunPath}) TryDelete(path(slot));
    std::error_code error;
    std::filesystem::remove_all(TimelapseDir(slot), error);
    if (error) LogError("[SaveSlots] Failed to delete '{}': {}", TimelapseDir(slot), error.message());
}

void SaveSlots::ResolveWorldSeed(int slot, bool newGame) {
    if (newGame) return WorldSeed::Set(WorldSeed::Roll(), false);
    try {
        SaveFile::ReadResult file = SaveFile::Current().Read(WorldPath(slot), SaveFile::LocalHostId());
        if (!file.ok) throw FileError(file.error);
        auto header = FromJson<SeedHeader>(file.json, "world");
        WorldSeed::Set(header.worldSeed, !header.hasWorldSeed);
    } catch (const std::exception& error) {
        LogError("[SaveSlots] world seed read failed for slot {}: {}", slot, error.what());
        WorldSeed::Set(0, true);
    }
}
