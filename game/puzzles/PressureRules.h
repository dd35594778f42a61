// Sliders that move their neighbours, each with a zone to be in. Places range from 0 at the bottom to 1.
#pragma once

#include "engine/data/Type.h"
#include "engine/math/Vector.h"

#include <vector>

class Random;

struct PressureRules {
    using Places = std::vector<float>; // one for each slider

    std::vector<float> coupling; // how far each slider moves each other one, row by row
    Places targetCenters, targetHalfWidths;
    RECORD(PressureRules);

    struct Difficulty {
        int sliderCount = 3;
        int scrambleMoves = 3;
        float zoneHalfWidth = 0.2f, maxCoupling = 0.2f;
        RECORD(Difficulty);
    };
    // Makes new rules, and returns where the sliders start: outside their zones, if possible.
    Places Deal(Random& random, const Difficulty& difficulty);

    size_t Count() const { return targetCenters.size(); }
    float Coupling(size_t from, size_t to) const { return coupling.at(from * Count() + to); }
    bool InZone(const Places& places, size_t slider) const;
    bool AllInZone(const Places& places) const;
    void Drag(Places& places, size_t slider, float place) const;

private:
    bool Scramble(Random& random, Places& places) const;
    float StartScore(const Places& places) const;
};
