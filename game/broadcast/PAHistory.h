// Which announcements this world has heard, and how often. Only the server has it. It decides what comes next time, and
// is saved with the world.
#pragma once

#include "engine/data/Type.h"

#include <string>
#include <string_view>
#include <vector>

struct PASaidEntry {
    std::string announcementId;
    int timesSaid = 0;
    int occurrencePosition = 0;
    bool hasPosition = false;
    RECORD(PASaidEntry);
};

struct PAHistorySaveData {
    std::vector<PASaidEntry> entries;
    RECORD(PAHistorySaveData);
};

namespace PAHistory {

int TimesSaid(std::string_view id);
int Position(std::string_view id); // of the next occurrence to try
void Record(const std::string& id, bool advancePosition);
void Reset();

PAHistorySaveData GetSaveData();
void LoadSaveData(const PAHistorySaveData* data); // null: an empty history
}
