// Where the crew stands on its track of work orders. The keys find the place again when the track has changed.
#pragma once

#include "engine/data/Type.h"

struct DailyTaskSaveData {
    int stepIndex = 0, stepProgress = 0, stepTarget = 0;
    std::string stepKey, completedKey; // of the present order and the one before; empty when there is none
    std::vector<std::string> hardshipDoorIds;
    RECORD(DailyTaskSaveData);
};
