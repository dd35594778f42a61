// How often a light flashes within a second, at most. More than three times can cause seizures.
#pragma once

#include <algorithm>
#include <vector>

// A flash is a change by a tenth of the brightest light, and one back.
inline size_t MostFlashes(const std::vector<float>& light, double frameSeconds) {
    const float least = 0.1f * std::ranges::max(light);
    std::vector<size_t> changes;
    float extreme = light[0], way = 1;
    for (size_t i = 0; i < light.size(); ++i) {
        float change = (light[i] - extreme) * way;
        bool turns = change < -least;
        if (turns) changes.push_back(i), way = -way;
        if (turns || change > 0) extreme = light[i];
    }
    size_t most = 0;
    for (size_t first = 0, last = 0; last < changes.size(); ++last) {
        while (double(changes[last] - changes[first]) * frameSeconds >= 1) ++first;
        most = std::max(most, (last - first + 2) / 2);
    }
    return most;
}
