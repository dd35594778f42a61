#include "game/day/WorkCategory.h"

#include <array>
#include <cfloat>

DESCRIBE_ENUM(WorkCategory, Mine, PeelShell, DepositBucket, Shred, Scaffold, Bolt, Detonate, RepairBot,
              UpgradeBot, Sedate, Drive, Ragdoll, Puzzler, ArcadePlay, Gamble, Basket, SplitShell)

namespace {
struct Worth {
    float points, awardThreshold;
};
constexpr std::array<Worth, WorkCategories::Count> Worths{{
    {1, 300},     // Mine
    {4, 60},      // PeelShell
    {75, 5},      // DepositBucket
    {5, 12},      // Shred
    {8, 10},      // Scaffold
    {4, 40},      // Bolt
    {25, 3},      // Detonate
    {50, 2},      // RepairBot
    {20, 2},      // UpgradeBot
    {0, FLT_MAX}, // Sedate: nobody is praised for it
    {0.2f, 300},  // Drive
    {0, 3},       // Ragdoll
    {60, 2},      // Puzzler
    {0, 2},       // ArcadePlay
    {0, 5000},    // Gamble
    {0, 5},       // Basket
    {1, 150},     // SplitShell
}};
}

float WorkCategories::PointsPerUnit(WorkCategory category) { return Worths.at(size_t(category)).points; }
float WorkCategories::AwardThreshold(WorkCategory category) {
    return Worths.at(size_t(category)).awardThreshold;
}
