#include "game/puzzles/PressureRules.h"

#include "engine/math/Random.h"

#include <algorithm>
#include <cmath>

DESCRIBE_RECORD(PressureRules, coupling, targetCenters, targetHalfWidths)
DESCRIBE_RECORD(PressureRules::Difficulty, sliderCount, scrambleMoves, zoneHalfWidth, maxCoupling)

static constexpr float ScrambleMargin = 0.08f; // distance from both ends

bool PressureRules::InZone(const Places& places, size_t slider) const {
    return std::abs(places.at(slider) - targetCenters.at(slider)) <= targetHalfWidths.at(slider);
}

bool PressureRules::AllInZone(const Places& places) const {
    for (size_t i = 0; i < places.size(); ++i)
        if (!InZone(places, i)) return false;
    return !places.empty();
}

void PressureRules::Drag(Places& places, size_t slider, float place) const {
    float way = place - places[slider];
    for (size_t i = 0; i < places.size(); ++i)
        places[i] = i == slider ? place : Clamp01(places[i] + way * Coupling(slider, i));
}

// A drag in which no slider is stopped by an end, so that it can be undone.
bool PressureRules::Scramble(Random& random, Places& places) const {
    size_t slider = size_t(random.Int(0, int(places.size())));
    float way = random.Float(0.08f, 0.25f) * (random.Value() < 0.5f ? -1.0f : 1.0f);
    Places moved = places;
    for (size_t i = 0; i < places.size(); ++i) {
        moved[i] += way * Coupling(slider, i);
        if (moved[i] < ScrambleMargin || moved[i] > 1 - ScrambleMargin) return false;
    }
    places = moved;
    return true;
}

// How far the sliders are from being well outside their zones.
float PressureRules::StartScore(const Places& places) const {
    constexpr float MinStartDistance = 0.15f, InZonePenalty = 100;
    float score = 0;
    for (size_t i = 0; i < places.size(); ++i) {
        float outside = std::abs(places[i] - targetCenters[i]) - targetHalfWidths[i];
        score += std::max(0.0f, MinStartDistance - outside) + (outside <= 0 ? InZonePenalty : 0);
    }
    return score;
}

PressureRules::Places PressureRules::Deal(Random& random, const Difficulty& difficulty) {
    constexpr float MinCoupling = 0.1f;
    size_t count = size_t(difficulty.sliderCount);
    coupling.assign(count * count, 0);
    targetCenters.clear(), targetHalfWidths.clear();
    for (size_t i = 0; i < count; ++i) {
        coupling[i * count + i] = 1;
        float half = Clamp(difficulty.zoneHalfWidth * random.Float(0.9f, 1.15f), 0.06f, 0.35f);
        targetHalfWidths.push_back(half);
        targetCenters.push_back(random.Float(half + ScrambleMargin, 1 - half - ScrambleMargin));
        if (i == 0) continue;
        float strength = random.Float(std::min(MinCoupling, difficulty.maxCoupling), difficulty.maxCoupling);
        if (random.Value() < 0.5f) strength = -strength;
        coupling[i * count + i - 1] = coupling[(i - 1) * count + i] = strength;
    }

    Places places = targetCenters;
    for (int tries = 0, moves = 0; tries < 600 && moves < difficulty.scrambleMoves; ++tries)
        moves += Scramble(random, places);

    // Then keep moving until all are clear of their zones, choosing the best of a few moves each time.
    Places best = places;
    for (int tries = 0; tries < 200 && StartScore(best) > 0; ++tries) {
        std::optional<Places> next;
        for (int i = 0; i < 8; ++i) {
            Places moved = places;
            if (Scramble(random, moved) && (!next || StartScore(moved) < StartScore(*next))) next = moved;
        }
        if (!next) continue;
        places = *next;
        if (StartScore(places) < StartScore(best)) best = places;
    }
    return best;
}
