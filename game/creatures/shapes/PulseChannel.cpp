/*
 * Produces a weight from bursts of pulses laid over a slow drift. Pulse counts down a gap, rolls
 * how many pulses follow, plays them through the profile and draws the next gap. Drift runs on
 * throughout, and Evaluate blends from it up to the peak. State advances with every call, so one
 * call per frame is expected.
 */
#include "game/creatures/shapes/PulseChannel.h"

#include "engine/math/Noise.h"
#include "engine/math/Random.h"
#include "engine/math/Scalar.h"
#include "engine/objects/Peer.h"

DESCRIBE_RECORD(PulseChannel, shapeName, amplitudeAtRest, amplitudeAtFull, duration, profile, repeatsMin,
                repeatsMax, amplitudeVariation, durationVariation, gapMin, gapMax, gapSpeedResponse,
                driftAtRest, driftAtFull, driftFrequency, driftStillness)

PulseChannel PulseChannel::DefaultMouth() {
    PulseChannel mouth;
    mouth.amplitudeAtRest = 45, mouth.driftAtRest = 10, mouth.driftAtFull = 28;
    mouth.driftFrequency = 0.5f, mouth.driftStillness = 0.15f;
    mouth.amplitudeVariation = 0.25f, mouth.durationVariation = 0.3f;
    mouth.profile = BlendShapes::Smooth({{0, 0}, {0.22f, 1}, {0.38f, 0.78f}, {1, 0}});
    return mouth;
}

PulseChannel PulseChannel::DefaultMandibles() {
    PulseChannel mandibles;
    mandibles.amplitudeAtRest = 55, mandibles.repeatsMax = 6, mandibles.duration = 0.11f;
    mandibles.driftAtRest = 6, mandibles.driftAtFull = 20;
    mandibles.driftFrequency = 0.6f, mandibles.driftStillness = 0.3f;
    mandibles.amplitudeVariation = 0.2f, mandibles.gapMin = 1.2f, mandibles.gapMax = 5;
    mandibles.profile = BlendShapes::Smooth({{0, 0}, {0.3f, 1}, {1, 0}});
    return mandibles;
}

void PulseChannel::Initialize(const std::function<int(const std::string&)>& resolveShape, Random& random) {
    shapeIndex = resolveShape(shapeName);
    _driftSeed = random.Float(0, 1000);
    _driftPhase = random.Float(0, 1000);
    _gapRemaining = random.Float(gapMin, gapMax);
}

float PulseChannel::Drift(float delta) {
    _driftPhase += driftFrequency * delta;
    // Keeps the division below from reaching zero.
    if (driftStillness >= 1) return 0;
    // Noise up to driftStillness gives no drift, and the rest is stretched to 0 to 1: at 0.35,
    // noise of 0.675 becomes 0.5.
    float f = Clamp01((GradientNoise(_driftPhase, _driftSeed) - driftStillness) / (1 - driftStillness));
    return f * f * (3 - 2 * f);
}

void PulseChannel::RollPulse() {
    Random& random = Dice();
    _amplitudeScale = 1 + random.Float(-amplitudeVariation, amplitudeVariation);
    _durationScale = 1 + random.Float(-durationVariation, durationVariation);
}

float PulseChannel::Pulse(float delta, float speed) {
    Random& random = Dice();
    if (_repeats < 1) {
        // With a response of 1, speed 2 halves the wait.
        _gapRemaining -= (1 + (speed - 1) * gapSpeedResponse) * delta;
        if (_gapRemaining > 0) return 0;
        _repeats = random.Int(repeatsMin, std::max(repeatsMax, repeatsMin) + 1);
        _progress = 0;
        RollPulse();
        return 0;
    }
    _progress += delta / Max(duration * _durationScale, 0.01f);
    // A long frame can finish several pulses: progress 2.5 ends two and leaves the third half
    // done, if the burst has that many.
    for (; _progress >= 1; _progress -= 1) {
        if (--_repeats < 1) {
            _gapRemaining = random.Float(gapMin, Max(gapMin, gapMax));
            return 0;
        }
        RollPulse();
    }
    return profile.Evaluate(_progress);
}

float PulseChannel::Evaluate(float delta, float speed, float agitation) {
    float a = Clamp01(agitation), base = Drift(delta) * Lerp(driftAtRest, driftAtFull, a);
    float peak = _amplitudeScale * Lerp(amplitudeAtRest, amplitudeAtFull, a);
    // The profile moves between drift and peak: with base 8, peak 30 and a pulse of 0.5 this gives
    // 19.
    return Max(0, base + Pulse(delta, speed) * (peak - base));
}
