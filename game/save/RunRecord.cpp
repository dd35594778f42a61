#include "game/save/RunRecord.h"

#include "engine/base/Log.h"
#include "engine/data/Crypto.h"
#include "engine/data/Files.h"
#include "engine/objects/Peer.h"
#include "game/save/SaveFile.h"
#include "game/save/SaveManager.h"
#include "game/save/SavePart.h"
#include "game/save/SaveSlots.h"
#include "game/session/SessionOrder.h"

#include <algorithm>

DESCRIBE_RECORD(RunRecord, runId, maxCrew, ranked, unrankedReason, finished, elapsedSeconds)

namespace {
constexpr const char* Foreign = "save written by another player, or converted from an older version";

struct Run {
    std::optional<RunRecord> record;
    int slot = 0;
};
PeerLocal<Run> s_run;

void BeginNew() { RunRecord::ServerBeginNew(SaveSlots::Current().selectedSlot); }
SessionHook s_begin(SessionStep::ServerNewWorld, "RunRecord", &BeginNew);
SessionHook s_end(SessionStep::ServerStop, "RunRecord", &RunRecord::ServerEnd);

std::optional<std::string> CaptureId() {
    if (const RunRecord* record = RunRecord::Current()) return record->runId;
    return {};
}
void Restore(const std::string* worldRunId) {
    RunRecord::ServerLoad(SaveSlots::Current().selectedSlot, worldRunId ? *worldRunId : "",
                          SaveManager::Instance()->SealedToHost());
}
SavePart s_save(SaveMember::runId, &CaptureId, &Restore);

void Unrank(RunRecord& record, const std::string& reason) {
    if (!std::exchange(record.ranked, false)) return;
    record.unrankedReason = reason;
    LogWarning("[RunRecord] run unranked: {}", reason);
}

struct Stored {
    std::optional<RunRecord> record;
    bool sealedToHost = false;
    std::string error;
};
Stored ReadStored(int slot) {
    std::string path = SaveSlots::RunPath(slot);
    if (!SaveSlots::KeepsFiles() || !FileExists(path)) return {.error = "run record missing"};
    SaveFile::ReadResult file = SaveFile::Current().Read(path, SaveFile::LocalHostId());
    if (!file.ok) return {.error = fmt::format("run record unreadable ({})", file.error)};
    try {
        return {FromJson<RunRecord>(file.json, "run record"), file.sealedToHost, ""};
    } catch (const std::exception& error) {
        return {.error = fmt::format("run record unreadable ({})", error.what())};
    }
}
}

const RunRecord* RunRecord::Current() { return s_run->record ? &*s_run->record : nullptr; }

void RunRecord::ServerBeginNew(int slot) {
    s_run->slot = slot;
    s_run->record = RunRecord{.runId = RandomId()};
    LogInfo("[RunRecord] new run {} in slot {}", s_run->record->runId, slot);
}

void RunRecord::ServerBeginUnreadable(int slot) {
    ServerBeginNew(slot);
    Unrank(*s_run->record, "the save couldn't be read");
}

void RunRecord::ServerLoad(int slot, const std::string& worldRunId, bool worldSealedToHost) {
    Stored stored = ReadStored(slot);
    s_run->slot = slot;
    s_run->record = stored.record;
    if (!stored.record) {
        s_run->record = RunRecord{.runId = worldRunId.empty() ? RandomId() : worldRunId};
        Unrank(*s_run->record, stored.error);
    } else if (!worldSealedToHost || !stored.sealedToHost) {
        Unrank(*s_run->record, Foreign);
    } else if (stored.record->runId != worldRunId) {
        Unrank(*s_run->record, "run record doesn't match the save");
    }
    const RunRecord& record = *s_run->record;
    LogInfo("[RunRecord] Loaded run {}: crew {}, {}{}{}.", record.runId, record.maxCrew,
            record.ranked ? "ranked" : "unranked: ", record.unrankedReason,
            record.finished ? ", finished" : "");
    Write();
}

void RunRecord::ServerNoteCrew(int size) {
    if (!s_run->record || size <= s_run->record->maxCrew) return;
    s_run->record->maxCrew = size;
    Write();
}

void RunRecord::ServerUnrank(const std::string& reason) {
    if (!s_run->record || !s_run->record->ranked) return;
    Unrank(*s_run->record, reason);
    Write();
}

void RunRecord::ServerSetElapsed(double seconds) {
    if (s_run->record) s_run->record->elapsedSeconds = seconds;
}

void RunRecord::ServerMarkFinished() {
    if (s_run->record && !std::exchange(s_run->record->finished, true)) Write();
}

void RunRecord::ServerEnd() { s_run->record.reset(); }

void RunRecord::Write(bool inBackground) {
    int slot = s_run->slot;
    bool hasWorld =
        SaveSlots::KeepsFiles() && (SaveSlots::SlotExists(slot) || FileExists(SaveSlots::BaselinePath(slot)));
    if (!s_run->record || !hasWorld) return;
    std::string path = SaveSlots::RunPath(slot);
    auto write = [slot, path, json = ToJson(*s_run->record), file = SaveFile::Current(),
                  host = SaveFile::LocalHostId()] {
        try {
            file.Write(path, json, host);
        } catch (const std::exception& error) {
            LogError("[RunRecord] write failed for slot {} run record: {}", slot, error.what());
        }
    };
    inBackground ? WorkOnFile(path, write) : write();
}

bool RunRecord::IsSlotRanked(int slot, std::string& reason) {
    Stored stored = ReadStored(slot);
    reason = !stored.record ? stored.error : stored.sealedToHost ? stored.record->unrankedReason : Foreign;
    return stored.record && stored.sealedToHost && stored.record->ranked;
}

bool RunRecord::IsSlotFinished(int slot) {
    Stored stored = ReadStored(slot);
    return stored.record && stored.record->finished;
}
