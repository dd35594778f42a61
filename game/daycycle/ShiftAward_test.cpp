/*
 * Checks AssignAwards with crews small enough to work out the awards by hand. The first test
 * compares masks and featured awards with a table that covers ties, an amount just under its
 * threshold, and ratios on both sides of the top earner's. The second goes through the kinds of
 * work one by one and collects the bits they give.
 */
#include "game/day/WorkCategory.h"
#include "game/daycycle/ShiftAward.h"
#include "game/daycycle/ShiftSummaryData.h"

#include <doctest/doctest.h>

using enum ShiftAward;

static ShiftPlayerResult Row(int income, int spend, int productivity,
                             std::initializer_list<std::pair<WorkCategory, float>> work = {}) {
    ShiftPlayerResult row{.incomeCents = income, .spendCents = spend, .productivityPoints = productivity};
    // AssignAwards reads an amount for each category, so the ones not given must exist as 0.
    row.workAmounts.resize(WorkCategories::Count);
    for (auto& [category, amount] : work) row.workAmounts[size_t(category)] = amount;
    return row;
}

TEST_CASE("awards go to the first of the best, and the one that stands out most is featured") {
    struct Case {
        std::vector<ShiftPlayerResult> rows;
        std::vector<int> masks;
        std::vector<ShiftAward> featured;
    };
    // Folds the bits together and needs at least one award: TopEarner and HardestWorker give 1 | 4
    // = 5.
    auto mask = [](auto... awards) { return (int(awards) | ...); };
    for (
        Case& each : std::vector<Case>{
            {{Row(0, 0, 0)}, {0}, {None}},
            {{Row(5, 0, 7), Row(5, 0, 7)}, {mask(TopEarner, HardestWorker), 0}, {HardestWorker, None}},
            {{Row(5, 0, 1, {{WorkCategory::Mine, 299}}), Row(0, 9, 0)},
             {mask(TopEarner, HardestWorker), mask(BiggestSpender, Slacker)},
             {HardestWorker, BiggestSpender}},
            // Three times the amount needed for an award stands out more than the most money; one and a half times
            // doesn't.
            {{Row(5, 0, 0, {{WorkCategory::Mine, 900}})}, {mask(TopEarner, Rockbreaker)}, {Rockbreaker}},
            {{Row(5, 0, 0, {{WorkCategory::Mine, 450}})}, {mask(TopEarner, Rockbreaker)}, {TopEarner}}}) {
        AssignAwards(each.rows);
        for (size_t i = 0; i < each.rows.size(); ++i) {
            CHECK(each.rows[i].awardMask == each.masks[i]);
            CHECK(each.rows[i].featuredAward == int(each.featured[i]));
        }
    }
    std::vector<ShiftPlayerResult> nobody;
    // An empty crew has no best row to look at; the call just has to return.
    AssignAwards(nobody);
}

TEST_CASE("each kind of work that counts has its own award") {
    int given = 0;
    for (int kind = 0; kind < WorkCategories::Count; ++kind) {
        float enough = WorkCategories::AwardThreshold(WorkCategory(kind));
        if (WorkCategory(kind) == WorkCategory::Sedate) continue; // nobody is praised for it
        // Reaching the threshold exactly must be enough. Without money or points, and with no one
        // to compare to, the mask can hold only the award for this work.
        std::vector<ShiftPlayerResult> rows{Row(0, 0, 0, {{WorkCategory(kind), enough}})};
        AssignAwards(rows);
        CAPTURE(kind);
        CHECK(rows[0].awardMask != 0);
        // A bit that was given before would mean that two kinds of work share an award.
        CHECK((given & rows[0].awardMask) == 0);
        given |= rows[0].awardMask;
    }
}
