/*
 * Lists the fields of the shift's records for the engine, both those of the nightly summary and
 * those that a world saves.
 */
#include "game/daycycle/ShiftSummaryData.h"

// A field added in the header has to be named here too.
DESCRIBE_RECORD(ShiftTaskResult, descriptionKey, verb, progress, target, completed)
DESCRIBE_RECORD(ShiftPlayerResult, steamId, name, incomeCents, spendCents, hits, awardMask, dreamEggs,
                dreamBonusCents, sleepFeeCents, featuredAward, productivityPoints, workAmounts,
                productivitySamples, incomeSamples)
DESCRIBE_RECORD(ShiftUnlock, nameKey, isCatalog)
DESCRIBE_RECORD(ShiftSummaryData, day, earnedCents, tasks, taskRewardCents, graphMinutes, players, newUnlocks)
DESCRIBE_RECORD(LifetimeWork, steamId, amounts)
DESCRIBE_RECORD(ShiftSummarySaveData, lifetime)
