/*
 * Invents a shift from the profile that belongs to a mode. SimulateShift divides the crew's
 * earnings by random shares and deals each player a job and a vice, SimulatePlayer makes a row out
 * of them, and AssignAwards then judges the finished rows. Tasks and unlocks come from fixed
 * lists, as many as the profile says. The chance in it comes from the caller's dice, so adding or
 * moving a draw changes all that is drawn later.
 */
#include "game/daycycle/ShiftSimulation.h"

#include "engine/math/Random.h"
#include "engine/math/Scalar.h"
#include "game/daycycle/ShiftAward.h"
#include "game/daycycle/ShiftStatistics.h"

#include <algorithm>

namespace {
struct Profile {
    std::vector<std::string> names;
    float earnings = 1.3f; // relative to a crew's usual earnings
    int unlocks = 2;
    // Also the index of the current step, so it must be less than the number of Steps unless
    // taskFraction is negative.
    int stepsCompleted = 1;
    float taskFraction = 0.7f; // of the current order; negative if there is none
    int rewardCents = 1500000;
};

// Any mode that isn't listed, "exceed" among them, gets the usual crew.
Profile ProfileFor(std::string_view mode) {
    Profile usual{{"Ada", "Bertram", "Chioma", "Dmitri"}};
    if (mode == "fail" || mode == "thin") return {usual.names, 0.55f, 0, 0, 0.16f, 0};
    if (mode == "solo") return {{usual.names[0]}, 0.9f, 1, 0, 0.45f, 0};
    // The -1 leaves out the current task, so the list ends with the completed step.
    if (mode == "empty") return {usual.names, 0.3f, 1, 1, -1, 250000};
    if (mode == "busy" || mode == "max")
        return {{"Wolfeschlegelsteinhausenbergerdorf", "xX_3gg_Sl4yer_Xx", "Q", "Anna Maria"},
                2.4f,
                4,
                3,
                0.96f,
                4000000};
    return usual;
}

constexpr std::pair<const char*, int> Steps[] = {{"WorkOrder_Step_CalciumShred", 200},
                                                 {"WorkOrder_Step_ShredGrubs", 40},
                                                 {"WorkOrder_Step_Scaffold", 25},
                                                 {"WorkOrder_Step_Sell", 250000}};
constexpr const char* Unlocks[] = {"WorkOrder_Unlock_Shop", "WorkOrder_Unlock_RobotDepot",
                                   "WorkOrder_Unlock_Catalog3", "WorkOrder_Unlock_BreakRoom2"};

using enum WorkCategory;
const std::vector<WorkCategory> Jobs{Mine, SplitShell, PeelShell, DepositBucket, Shred,   Scaffold,
                                     Bolt, Detonate,   RepairBot, UpgradeBot,    Puzzler, Drive};
// Player i gets entry i of the shuffled list, so a crew can't be larger than this list: four.
const std::vector<WorkCategory> Vices{Ragdoll, ArcadePlay, Gamble, Basket};

// In a random order, so that each player gets a different one
std::vector<WorkCategory> Shuffled(std::vector<WorkCategory> pool, Random& dice) {
    Shuffle(pool, dice);
    return pool;
}

// Grows in a few steps from 0 to the total.
std::vector<int> Growth(int total, size_t samples, Random& dice) {
    // Index 0 never gets a weight, which makes the curve start at 0. The other samples can be hit
    // repeatedly or not at all, hence steps and flat stretches. There must be at least two
    // samples.
    std::vector<float> weights(samples);
    for (int bump = dice.Int(4, 11); bump > 0; --bump)
        weights[size_t(dice.Int(1, int(samples)))] += dice.Float(0.4f, 1.8f);
    float sum = 0, reached = 0;
    for (float weight : weights) sum += weight;
    std::vector<int> growth;
    // Weights of 0, 1, 0 and 3 with a total of 200 give 0, 50, 50 and 200.
    for (float weight : weights) growth.push_back(RoundToInt((reached += weight) * float(total) / sum));
    // Float sums can end slightly off, but the last sample has to equal the figure in the row.
    growth.back() = total;
    return growth;
}

ShiftPlayerResult SimulatePlayer(const Profile& profile, size_t index, WorkCategory job, WorkCategory vice,
                                 int income, size_t samples, Random& dice) {
    ShiftStatistics::Work work{};
    // Before the earnings factor, a player's own job comes to 3.5 to 5.5 times the award threshold
    // and the other jobs to 0.15 to 1 times. Even the lowest factor, 0.3, leaves 1.05 times for
    // the own job, still enough for an award.
    for (WorkCategory category : Jobs)
        work[size_t(category)] = WorkCategories::AwardThreshold(category) * 5 * profile.earnings *
                                 (category == job ? dice.Float(0.7f, 1.1f) : dice.Float(0.03f, 0.2f));
    // Vices don't depend on earnings. The player's own may or may not reach its threshold; the
    // others stay at 0.6 of it or less.
    for (WorkCategory category : Vices)
        work[size_t(category)] = WorkCategories::AwardThreshold(category) *
                                 (category == vice ? dice.Float(0.8f, 8) : dice.Float(0, 0.6f));

    ShiftPlayerResult player{.steamId = 1000 + index,
                             .name = profile.names[index],
                             .incomeCents = income,
                             .spendCents = RoundToInt(float(income) * dice.Float(0.02f, 0.4f)),
                             .hits = dice.Int(20, 400),
                             .dreamEggs = index == 0 ? 0 : dice.Int(1, 26),
                             .productivityPoints = ShiftStatistics::Productivity(work),
                             .workAmounts = {work.begin(), work.end()}};
    // Only the first player has no eggs, as the others draw at least one, so one row in each crew
    // shows the fee.
    if (player.dreamEggs == 0) player.sleepFeeCents = 500;
    // One percent of the income for each egg: 25 eggs and 40000 cents make 10000.
    player.dreamBonusCents = RoundToInt(float(player.dreamEggs) / 100 * float(income));
    player.productivitySamples = Growth(player.productivityPoints, samples, dice);
    player.incomeSamples = Growth(income, samples, dice);
    return player;
}
}

ShiftSummaryData SimulateShift(std::string_view mode, int day, Random& dice) {
    constexpr int Wake = 6 * 60, Sleep = 20 * 60, Interval = 15;
    Profile profile = ProfileFor(mode);
    ShiftSummaryData summary{.day = day, .taskRewardCents = profile.rewardCents};
    // Both ends are included: 840 minutes in steps of 15 make 57 samples.
    for (int minute = Wake; minute <= Sleep; minute += Interval)
        summary.graphMinutes.push_back(float(minute));

    // A quarter more each day: the usual crew earns about 260000 cents on day 1 and 325000 on day
    // 2.
    float earned = profile.earnings * 200000 * Pow(1.25f, float(day - 1)), sum = 0;
    std::vector<float> shares;
    for (size_t i = 0; i < profile.names.size(); ++i) sum += shares.emplace_back(dice.Float(0.45f, 1.6f));
    std::vector<WorkCategory> jobs = Shuffled(Jobs, dice), vices = Shuffled(Vices, dice);
    for (size_t i = 0; i < profile.names.size(); ++i) {
        int income = RoundToInt(earned * shares[i] / sum);
        // Added up from the rounded incomes, so that the total agrees with the rows.
        summary.earnedCents += income;
        summary.players.push_back(
            SimulatePlayer(profile, i, jobs[i], vices[i], income, summary.graphMinutes.size(), dice));
    }
    // Needs all rows, since awards compare the players with each other.
    AssignAwards(summary.players);

    for (int i = 0; i < profile.stepsCompleted; ++i)
        summary.tasks.push_back(
            {Steps[i].first, WorkOrderVerb::PeelShell, Steps[i].second, Steps[i].second, true});
    // The usual crew has completed one step, so its current one is the second: 0.7 of 40 makes a
    // progress of 28.
    if (profile.taskFraction >= 0) {
        auto [key, target] = Steps[profile.stepsCompleted];
        int progress = RoundToInt(profile.taskFraction * float(target));
        summary.tasks.push_back({key, WorkOrderVerb::PeelShell, progress, target, false});
    }
    // Only the third name contains "_Catalog", so a profile needs three unlocks or more to show a
    // catalog.
    for (int i = 0; i < profile.unlocks; ++i)
        summary.newUnlocks.push_back(
            {Unlocks[i], std::string_view(Unlocks[i]).find("_Catalog") != std::string_view::npos});
    return summary;
}
