#include "game/facility/BedRecord.h"

#include "engine/base/OrderedMap.h"
#include "engine/objects/Peer.h"
#include "game/day/NightOrder.h"
#include "game/daycycle/GameEndController.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/save/SavePart.h"
#include "game/services/Achievements.h"
#include "game/session/SessionOrder.h"

DESCRIBE_RECORD(BedNightsEntry, steamId, nightsInBed)
DESCRIBE_RECORD(BedRecordSaveData, nights, entries)

namespace {
struct Tally {
    int nights = 0;
    OrderedMap<uint64_t, int> nightsInBed; // by player
};
PeerLocal<Tally> s_tally;

std::optional<BedRecordSaveData> Capture() { return BedRecord::GetSaveData(); }
}

// Players who slept in a bed every night are praised at the end of the story.
static void PraiseGoodSleepers(bool isReal) {
    for (PlayerController* player : GameManager::GetAllPlayerControllers())
        if (isReal && BedRecord::SleptInBedEveryNight(player->steamId))
            Achievements::ServerGrant(player->steamId, "GOOD_SLEEPER");
}
static StartUp s_listen(StartUp::Reset, "BedRecord", [] {
    GameEndController::ServerOnGameOver().AddStatic(&s_tally, &PraiseGoodSleepers);
});
static SessionHook s_reset(SessionStep::ServerReset, "BedRecord", &BedRecord::Reset);
static NightHook s_night(NightStep::NoteBeds, "BedRecord", &BedRecord::ServerRecordNight);
static SavePart s_save(SaveMember::bedRecord, &Capture, &BedRecord::LoadSaveData);

namespace BedRecord {

void Reset() { *s_tally = {}; }

void ServerRecordNight() {
    ++s_tally->nights;
    for (PlayerController* player : GameManager::GetAllPlayerControllers())
        if (player->steamId != 0u && player->player && player->player->IsSleepingInBed())
            ++s_tally->nightsInBed[player->steamId];
}

bool SleptInBedEveryNight(uint64_t steamId) {
    const int* inBed = s_tally->nightsInBed.Find(steamId);
    return s_tally->nights > 0 && inBed && *inBed >= s_tally->nights;
}

BedRecordSaveData GetSaveData() {
    BedRecordSaveData data{s_tally->nights, {}};
    for (auto& [steamId, nights] : s_tally->nightsInBed) data.entries.push_back({steamId, nights});
    return data;
}

void LoadSaveData(const BedRecordSaveData* data) {
    Reset();
    if (!data) return;
    s_tally->nights = data->nights;
    for (const BedNightsEntry& entry : data->entries)
        if (entry.steamId != 0) s_tally->nightsInBed[entry.steamId] = entry.nightsInBed;
}
}
