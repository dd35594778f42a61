/*
 * Turns work into points and samples a player's income and productivity for the graphs.
 */
#include "game/daycycle/ShiftStatistics.h"

#include "engine/math/Scalar.h"

int ShiftStatistics::Productivity(const Work& work) {
    float points = 0;
    for (size_t i = 0; i < work.size(); ++i)
        points += work[i] * WorkCategories::PointsPerUnit(WorkCategory(i));
    return RoundToInt(points);
}

// If four samples were taken but a player has only 0 and 50, they become 0, 50, 50, 50 before the
// new value.
void ShiftStatistics::Sample(size_t earlierSamples) {
    for (std::vector<int>* samples : {&incomeSamples, &productivitySamples})
        samples->resize(earlierSamples, samples->empty() ? 0 : samples->back());
    incomeSamples.push_back(income);
    productivitySamples.push_back(Productivity(work));
}
