/*
 * Replaces the running world with a saved one while the crew stays connected, or rewrites the
 * slot's files and leaves the running world alone. Both loads pass one gate that checks the state
 * and the file, then share a routine that reads the file, resets the networked parts and restores
 * them in three stages. Between the stages the host sends the world to remote peers and waits for
 * them, so the order of the steps matters. The loading state turns away a second load or a slot
 * reset in the meantime.
 */
#include "engine/base/Log.h"
#include "engine/data/Files.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/day/Day.h"
#include "game/save/RunRecord.h"
#include "game/save/SaveManager.h"
#include "game/save/SaveSlots.h"
#include "game/save/TimelapseStore.h"
#include "game/save/WorldFormat.h"
#include "game/session/ReplaySync.h"
#include "game/session/SessionOrder.h"

#include <filesystem>

static void SendWorldToCrew() {
    // Loops over a copy, so the iteration stays valid if a send changes the connection list.
    for (Connection* client : std::vector(NetworkServer::Connections()))
        if (client->Player() && !client->IsLocal()) JoinSync::SendWorldTo(*client);
}

void SaveManager::LoadCheckpoint() {
    StartReload("LoadCheckpoint", SaveSlots::WorldPath(SaveSlots::Current().selectedSlot), false);
}

void SaveManager::LoadBaseline() {
    StartReload("LoadBaseline", SaveSlots::BaselinePath(SaveSlots::Current().selectedSlot), true);
}

void SaveManager::StartReload(const char* name, std::string path, bool newCharacters) {
    if (_loading) return LogWarning("[SaveManager] {} ignored, load in progress", name);
    if (Day::IsLastScene())
        return LogWarning("[SaveManager] {} ignored, the story is over: leave, and host again", name);
    if (!SaveSlots::KeepsFiles() || !FileExists(path))
        return LogWarning("[SaveManager] no {} at {}", newCharacters ? "baseline" : "save file", path);
    StartRoutine(Reload(path, newCharacters));
}

// Nothing is changed until the file has been read.
Routine SaveManager::Reload(std::string path, bool newCharacters) {
    constexpr float patience = 60; // seconds that it waits for the crew's peers
    // A local object, so its destructor also runs on the early return after a failed read.
    Loading loading(*this, newCharacters ? "baseline" : "checkpoint");
    // Waits out a running save, so that reading the file doesn't overlap with writing it.
    co_await Until{[&] { return !IsSaving(); }};
    File file{.path = path};
    co_await ReadWorld(&file);
    if (!file.world) co_return;
    if (!file.sealedToHost)
        RunRecord::ServerUnrank("save written by another player, or converted from an older version");

    SessionHook::Run(SessionStep::ServerReload);
    NetworkServer::BeginReload();
    co_await WaitForGeneratedParts();
    // The resets go out before the first part is restored, so none of them can wipe restored
    // state.
    for (JoinSync* part : JoinSync::All()) part->BroadcastReset();
    co_await NextFrame{};

    co_await RestoreParts(&file, SaveOrder::ReloadWorld());
    SendWorldToCrew();
    co_await RestoreParts(&file, SaveOrder::ReloadRest());
    // Held as Refs and tested again, as a part may vanish while the routine waits for another one.
    // The patience applies to one part at a time, so the waits can add up.
    for (Ref<ReplaySync> part : GameObject::FindAll<ReplaySync>())
        if (part) co_await part->WaitForAllClientsDone(patience);
    SessionHook::Run(SessionStep::ServerReloaded);
    co_await RestoreParts(&file, SaveOrder::ReloadDay());
    EndRestoring(path);
    LogInfo("[SaveManager] Checkpoint loaded (Day {})", _currentDay);
}

void SaveManager::ResetCheckpointToBaseline() {
    int slot = SaveSlots::Current().selectedSlot;
    std::string baseline = SaveSlots::BaselinePath(slot);
    if (_loading || IsSaving())
        return LogWarning("[SaveManager] ResetCheckpointToBaseline ignored, the slot is in use");
    if (!HasBaseline())
        return LogWarning("[SaveManager] no baseline at {}, can't reset checkpoint", baseline);
    try {
        // Only a good one can replace the last night.
        SlotSaveMeta meta = MetaOf(WorldFormat::Load(baseline));

        KeepForeign(SaveSlots::WorldPath(slot));
        ReplaceFile(SaveSlots::WorldPath(slot), ReadFile(baseline));
        // Taken after the replacement, so the stamp describes the new content.
        _knownWorld = _wholeWorld = StampOf(SaveSlots::WorldPath(slot));
        DeleteFile(SaveSlots::NightBeforePath(slot));
        // Written after the world, so a replacement that throws leaves the old meta in place.
        SaveSlots::WriteMeta(slot, meta);
        // One less than the day in the meta: a baseline with day 1 gives 0, and the timelapse is
        // then deleted from day 0 on.
        _currentDay = meta.day - 1;
        TimelapseStore::DeleteFromDay(SaveSlots::TimelapseDir(slot), _currentDay);
        LogInfo("[SaveManager] checkpoint reset to baseline");
    } catch (const std::exception& error) {
        LogError("[SaveManager] ResetCheckpointToBaseline failed: {}", error.what());
    }
}
