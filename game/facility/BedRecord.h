// Records who slept in a bed, night by night. Only the server keeps count.
#pragma once

#include "engine/data/Type.h"

struct BedNightsEntry {
    uint64_t steamId = 0;
    int nightsInBed = 0;
    RECORD(BedNightsEntry);
};

struct BedRecordSaveData {
    int nights = 0; // in the whole run
    std::vector<BedNightsEntry> entries;
    RECORD(BedRecordSaveData);
};

namespace BedRecord {
void Reset();
void ServerRecordNight(); // counts players who are in bed now
bool SleptInBedEveryNight(uint64_t steamId);
BedRecordSaveData GetSaveData();
void LoadSaveData(const BedRecordSaveData* data); // null: no nights yet
}
