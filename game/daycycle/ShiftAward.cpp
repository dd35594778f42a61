/*
 * Compares the rows of a shift and marks the winners in them. AssignAwards looks first for the
 * most money and productivity, then for the most of each kind of work, and last for the fewest
 * productivity points. It hands each winner to one Ceremony, which adds the award's bit to the row
 * and remembers the ratio of the row's featured award. Bits are only added, so the rows should
 * come in with an empty awardMask.
 */
#include "game/daycycle/ShiftAward.h"

#include "engine/base/OrderedMap.h"
#include "engine/math/Scalar.h"
#include "game/day/WorkCategory.h"
#include "game/daycycle/ShiftSummaryData.h"

#include <algorithm>
#include <functional>

namespace {
using Players = std::vector<ShiftPlayerResult>;

// For the most of anything. The ratio is how much an award stands out.
struct MostOf {
    // A pointer to a member, so that one loop can compare different fields of the rows.
    int ShiftPlayerResult::*amount;
    ShiftAward award;
    float ratio;
};
constexpr MostOf MostOfAll[] = {{&ShiftPlayerResult::incomeCents, ShiftAward::TopEarner, 1.6f},
                                {&ShiftPlayerResult::spendCents, ShiftAward::BiggestSpender, 1.2f},
                                {&ShiftPlayerResult::productivityPoints, ShiftAward::HardestWorker, 2}};

struct ForWork {
    WorkCategory category;
    ShiftAward award;
};
constexpr ForWork ForWorks[] = {
    {WorkCategory::Mine, ShiftAward::Rockbreaker},       {WorkCategory::SplitShell, ShiftAward::Shellcracker},
    {WorkCategory::PeelShell, ShiftAward::Peeler},       {WorkCategory::DepositBucket, ShiftAward::Packhorse},
    {WorkCategory::Shred, ShiftAward::Scrapper},         {WorkCategory::Scaffold, ShiftAward::Scaffolder},
    {WorkCategory::Bolt, ShiftAward::BoltWrangler},      {WorkCategory::Detonate, ShiftAward::Demolitionist},
    {WorkCategory::RepairBot, ShiftAward::GreaseMonkey}, {WorkCategory::UpgradeBot, ShiftAward::Technician},
    {WorkCategory::Puzzler, ShiftAward::Puzzler},        {WorkCategory::Drive, ShiftAward::LongHauler},
    {WorkCategory::Ragdoll, ShiftAward::CrashTestDummy}, {WorkCategory::ArcadePlay, ShiftAward::ArcadeAddict},
    {WorkCategory::Gamble, ShiftAward::HighRoller},      {WorkCategory::Basket, ShiftAward::Baller}};
// Below the other ratios, which are at least 1, so Slacker is featured only for a player who won
// nothing else.
constexpr float SlackerRatio = 0.1f;

class Ceremony {
public:
    explicit Ceremony(Players& players) : _players(players), _featuredRatio(players.size()) {}

    void Give(Players::iterator winner, ShiftAward award, float ratio) {
        float& featured = _featuredRatio[size_t(winner - _players.begin())];
        winner->awardMask |= int(award);
        // The first award is featured whatever its ratio. After that it takes a higher one; a tie
        // keeps the earlier award.
        if (winner->featuredAward != 0 && ratio <= featured) return;
        winner->featuredAward = int(award);
        featured = ratio;
    }

private:
    Players& _players;
    std::vector<float> _featuredRatio;
};
}

// If several are equal, the first one wins.
void AssignAwards(Players& players) {
    if (players.empty()) return;
    Ceremony ceremony(players);
    auto best = [&](auto amount) {
        return std::max_element(players.begin(), players.end(),
                                [&](auto& a, auto& b) { return amount(a) < amount(b); });
    };

    for (const MostOf& most : MostOfAll) {
        auto winner = best([&](const ShiftPlayerResult& player) { return player.*most.amount; });
        if ((*winner).*most.amount >= 1) ceremony.Give(winner, most.award, most.ratio);
    }
    for (const ForWork& work : ForWorks) {
        auto amount = [&](const ShiftPlayerResult& player) {
            // The index isn't checked, so each row needs an amount for every category.
            return player.workAmounts[size_t(work.category)];
        };
        float threshold = WorkCategories::AwardThreshold(work.category);
        auto winner = best(amount);
        // With a threshold of 300, an amount of 900 has a ratio of 3 and outshines TopEarner's
        // 1.6; 450 has 1.5 and doesn't.
        if (amount(*winner) >= threshold) ceremony.Give(winner, work.award, amount(*winner) / threshold);
    }
    auto points = &ShiftPlayerResult::productivityPoints;
    auto [fewest, most] = std::minmax_element(players.begin(), players.end(),
                                              [&](auto& a, auto& b) { return a.*points < b.*points; });
    // If all have equal points, as in a crew of one, nobody is the slacker.
    if ((*fewest).*points < (*most).*points) ceremony.Give(fewest, ShiftAward::Slacker, SlackerRatio);
}
