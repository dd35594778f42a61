// Who slept in a bed, night by night; only the server counts.
#pragma once

#include "engine/data/Type.h"

struct BedNightsEntry {
    uint64_t steamId = 0;
    int nightsInBed = 0;
    RECORD(BedNightsEntry);
};

struct BedRecordSaveData {
    int nights = 0; // of the whole run
    std::vector<BedNightsEntry> entries;
    RECORD(BedRecordSaveData);
};

namespace BedRecord {
void Reset();
void ServerRecordNight(); // counts those who lie in bed now
bool SleptInBedEveryNight(uint64_t steamId);
BedRecordSaveData GetSaveData();
void LoadSaveData(const BedRecordSaveData* data); // none: no nights yet
}
