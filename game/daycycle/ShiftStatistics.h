// What one player did in a shift, and how it grew over the day.
#pragma once

#include "game/day/WorkCategory.h"

#include <array>
#include <vector>

struct ShiftStatistics {
    using Work = std::array<float, WorkCategories::Count>; // by category

    int income = 0, spend = 0; // cents
    int hits = 0;
    Work work{};
    std::vector<int> incomeSamples, productivitySamples;

    static int Productivity(const Work& work);
    void Sample(size_t earlierSamples); // missed samples repeat the last value
};
