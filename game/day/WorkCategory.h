// Kinds of work that the shift's summary counts for each player. Saves hold the numbers.
#pragma once

#include "engine/data/Type.h"

enum class WorkCategory : int32_t {
    Mine,
    PeelShell,
    DepositBucket,
    Shred,
    Scaffold,
    Bolt,
    Detonate,
    RepairBot,
    UpgradeBot,
    Sedate,
    Drive,
    Ragdoll,
    Puzzler,
    ArcadePlay,
    Gamble,
    Basket,
    SplitShell
};
ENUM(WorkCategory);

namespace WorkCategories {
constexpr int Count = 17;
float PointsPerUnit(WorkCategory category);  // towards productivity
float AwardThreshold(WorkCategory category); // the amount in a shift that is worth an award
}
