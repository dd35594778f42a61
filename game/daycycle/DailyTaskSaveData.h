// The crew's place on its track of work orders. The keys find it again if the track has changed.
#pragma once

#include "engine/data/Type.h"

struct DailyTaskSaveData {
    int stepIndex = 0, stepProgress = 0, stepTarget = 0;
    std::string stepKey, completedKey; // of the current and the previous order; empty if there is none
    std::vector<std::string> hardshipDoorIds;
    RECORD(DailyTaskSaveData);
};
