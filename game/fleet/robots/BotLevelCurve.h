// A value that grows with a robot's level.
#pragma once

#include "engine/data/Type.h"
#include "engine/math/Curve.h"

struct BotLevelCurve {
    float atLevel1 = 1, atMaxLevel = 1;
    Curve shape = {}; // of the way from the one to the other, both from 0 to 1; without keys it is straight

    float Evaluate(float share) const; // of the way to the highest level
    RECORD(BotLevelCurve);
};
