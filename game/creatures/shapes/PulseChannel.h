// A shape that snaps a few times in a row, then rests for a while: a mouth, mandibles
#pragma once

#include "engine/data/Type.h"
#include "engine/math/Curve.h"
#include "game/creatures/shapes/BlendShapes.h"

#include <functional>
#include <string>

class Random;

struct PulseChannel {
    std::string shapeName = "Mouth";
    float amplitudeAtRest = 30, amplitudeAtFull = 100; // percent, depending on agitation
    float duration = 0.16f;                            // of one pulse, in seconds
    Curve profile = BlendShapes::Smooth({{0, 0}, {0.3f, 1}, {0.5f, 0.82f}, {1, 0}});
    int repeatsMin = 2, repeatsMax = 5;
    float amplitudeVariation = 0.3f, durationVariation = 0.25f;                             // either way
    float gapMin = 1.5f, gapMax = 6, gapSpeedResponse = 1;                                  // seconds
    float driftAtRest = 8, driftAtFull = 25, driftFrequency = 0.3f, driftStillness = 0.35f; // between pulses
    RECORD(PulseChannel);

    static PulseChannel DefaultMouth();
    static PulseChannel DefaultMandibles();

    void Initialize(const std::function<int(const std::string&)>& resolveShape, Random& random);
    float Evaluate(float delta, float speed, float agitation);

    int shapeIndex = -1;

private:
    float Drift(float delta);
    float Pulse(float delta, float speed);
    void RollPulse();

    float _driftPhase = 0, _driftSeed = 0, _gapRemaining = 0, _progress = 0;
    int _repeats = 0;
    float _amplitudeScale = 1, _durationScale = 1;
};
