// A value that grows with a robot's level.
#pragma once

#include "engine/data/Type.h"
#include "engine/math/Curve.h"

struct BotLevelCurve {
    float atLevel1 = 1, atMaxLevel = 1;
    Curve shape = {}; // how it grows from one to the other, both scaled from 0 to 1; without keys, in a straight line

    float Evaluate(float share) const; // `share`: of the way to the highest level
    RECORD(BotLevelCurve);
};
