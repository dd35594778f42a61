#include "game/save/SaveSlots.h"

#include "engine/base/Log.h"
#include "engine/data/Files.h"
#include "engine/objects/Peer.h"
#include "game/save/SaveManager.h"
#include "game/save/WorldFormat.h"
#include "game/session/GameMode.h"
#include "game/session/WorldSeed.h"

#include <array>
#include <filesystem>

namespace fs = std::filesystem;

DESCRIBE_RECORD(SlotSaveMeta, day, balanceCents, saveVersion)

namespace {
PeerLocal<SaveSlots> s_slots;

constexpr const char* LockEnding = ".lock"; // the program that is playing the slot holds this file

// What a world's file says about its seed.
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

// Every state that the slot's world can continue from, the newest first.
std::array<std::string, 3> StatesOf(int slot) {
    return {SaveSlots::WorldPath(slot), SaveSlots::NightBeforePath(slot), SaveSlots::BaselinePath(slot)};
}

bool IsFromNewerGame(int slot) {
    for (const std::string& path : StatesOf(slot)) {
        try {
            if (!FileExists(path)) continue;
            WorldFormat::Load(path);
            return false;
        } catch (const WorldFormat::FromNewerGame&) {
            return true;
        } catch (const std::exception&) { // damaged, so try the next one
        }
    }
    return false;
}

void DeleteWorld(int slot) {
    using Slots = SaveSlots;
    for (auto path : {&Slots::WorldPath, &Slots::NightBeforePath, &Slots::BaselinePath, &Slots::MetaPath,
                      &Slots::RunPath})
        TryDelete(path(slot));
    std::error_code error;
    fs::remove_all(Slots::TimelapseDir(slot), error);
    if (error) LogError("[SaveSlots] Failed to delete '{}': {}", Slots::TimelapseDir(slot), error.message());
}
}

SaveSlots& SaveSlots::Current() { return *s_slots; }

bool SaveSlots::KeepsFiles() { return !Peer::Current().options.dataFolder.empty(); }

std::string SaveSlots::WorldPath(int slot) { return PathOf(slot, ".json"); }
std::string SaveSlots::NightBeforePath(int slot) { return PathOf(slot, "_before.json"); }
std::string SaveSlots::BaselinePath(int slot) { return PathOf(slot, "_baseline.json"); }
std::string SaveSlots::MetaPath(int slot) { return PathOf(slot, ".meta.json"); }
std::string SaveSlots::RunPath(int slot) { return PathOf(slot, ".run"); }
std::string SaveSlots::TimelapseDir(int slot) { return PathOf(slot, "_timelapse"); }

bool SaveSlots::SlotExists(int slot) {
    return KeepsFiles() && (FileExists(WorldPath(slot)) || FileExists(NightBeforePath(slot)));
}

std::optional<SlotSaveMeta> SaveSlots::ReadMeta(int slot) {
    std::optional<SlotSaveMeta> meta;
    try {
        if (!KeepsFiles()) return {};
        if (FileExists(MetaPath(slot))) meta = FromJson<SlotSaveMeta>(ReadTextFile(MetaPath(slot)), "meta");
    } catch (const std::exception& error) {
        LogError("[SaveSlots] Failed to read meta for slot {}: {}", slot, error.what());
    }
    if (IsCompatible(meta) || !FileExists(WorldPath(slot))) return meta;
    try { // it is damaged, but the world may be sound
        meta = SaveManager::MetaOf(WorldFormat::Load(WorldPath(slot)));
        WriteMeta(slot, *meta);
    } catch (const std::exception& error) {
        LogError("[SaveSlots] Failed to rebuild meta for slot {}: {}", slot, error.what());
    }
    return meta;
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

std::string SaveSlots::Choose(int slot) {
    std::error_code error;
    if (KeepsFiles() && fs::status(WorldPath(slot), error).type() == fs::file_type::none) {
        LogError("[SaveSlots] can't check '{}': {}", WorldPath(slot), error.message());
        return "Error_SavesUnreadable";
    }
    if (SlotExists(slot) && IsFromNewerGame(slot)) return "Error_WorldNewer";
    Leave();
    if (KeepsFiles()) _inUse = std::make_unique<FileLock>(PathOf(slot, LockEnding));
    if (_inUse && _inUse->IsTaken()) return "Error_SlotInUse";
    selectedSlot = slot;
    startNewGame = PrepareSlot(slot);
    handoffDone = true;
    return "";
}

bool SaveSlots::PrepareSlot(int slot) {
    if (SlotExists(slot)) return false;
    if (KeepsFiles()) DeleteWorld(slot); // left by an earlier world
    return true;
}

bool SaveSlots::DeleteSlot(int slot) {
    Leave(); // a session that failed to start might have left it chosen
    if (FileLock(PathOf(slot, LockEnding)).IsTaken()) return false;
    DeleteWorld(slot);
    std::string copies = fs::path(WorldPath(slot)).stem();
    std::error_code error;
    for (const fs::directory_entry& file : fs::directory_iterator(Peer::Current().options.dataFolder, error))
        if (file.path().filename().string().starts_with(copies)) TryDelete(file.path());
    return true;
}

void SaveSlots::ResolveWorldSeed(int slot, bool newGame) {
    _readable.clear();
    _unreadable.clear();
    if (newGame) return WorldSeed::Set(WorldSeed::Roll(), false);
    for (const std::string& path : StatesOf(slot)) {
        if (!FileExists(path)) continue;
        try {
            SeedHeader header;
            TypeOf<SeedHeader>().ReadJson(WorldFormat::Load(path), &header, {});
            WorldSeed::Set(header.worldSeed, !header.hasWorldSeed);
            _readable = path;
            return;
        } catch (const std::exception& error) {
            LogError("[SaveSlots] world seed read failed for slot {}: {}", slot, error.what());
            _unreadable.push_back(path);
        }
    }
    if (_unreadable.empty()) LogError("[SaveSlots] slot {} has no world", slot);
    WorldSeed::Set(WorldSeed::Roll(), false); // the world starts from scratch
}
