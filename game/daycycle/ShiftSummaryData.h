// What the crew reads about its shift at night. It is sent to every peer as JSON text.
#pragma once

#include "game/daycycle/WorkOrderVerb.h"

#include <string>
#include <vector>

struct ShiftTaskResult {
    std::string descriptionKey;
    WorkOrderVerb verb = WorkOrderVerb::PeelShell;
    int progress = 0, target = 0;
    bool completed = false;
    RECORD(ShiftTaskResult);
};

struct ShiftPlayerResult {
    uint64_t steamId = 0;
    std::string name;
    int incomeCents = 0, spendCents = 0;
    int hits = 0;
    int awardMask = 0; // of ShiftAward
    int dreamEggs = 0, dreamBonusCents = 0;
    int sleepFeeCents = 0; // for players who weren't in bed
    int featuredAward = 0; // one of them, or 0
    int productivityPoints = 0;
    std::vector<float> workAmounts;                      // by WorkCategory
    std::vector<int> productivitySamples, incomeSamples; // as many as graphMinutes
    RECORD(ShiftPlayerResult);
};

struct ShiftUnlock {
    std::string nameKey;
    bool isCatalog = false; // otherwise an area
    RECORD(ShiftUnlock);
};

struct ShiftSummaryData {
    int day = 0; // from 1
    int earnedCents = 0;
    std::vector<ShiftTaskResult> tasks; // the ones completed in the shift, then the current one
    int taskRewardCents = 0;
    std::vector<float> graphMinutes; // on the game's clock
    std::vector<ShiftPlayerResult> players;
    std::vector<ShiftUnlock> newUnlocks;
    RECORD(ShiftSummaryData);
};

// Everything that a world keeps about its shifts: who did how much of what
struct LifetimeWork {
    uint64_t steamId = 0;
    std::vector<float> amounts; // by WorkCategory
    RECORD(LifetimeWork);
};
struct ShiftSummarySaveData {
    std::vector<LifetimeWork> lifetime;
    RECORD(ShiftSummarySaveData);
};
