/*
 * Turns two layers of noise into a wavering shape weight. Each evaluation advances the phase, so a
 * channel should be evaluated once per frame, after Initialize has seeded it.
 */
#include "game/creatures/shapes/NoiseChannel.h"

#include "engine/math/Noise.h"
#include "engine/math/Random.h"
#include "engine/math/Scalar.h"

DESCRIBE_RECORD(NoiseChannel, shapeName, amplitudeAtRest, amplitudeAtFull, frequency, speedResponse, detail,
                detailFrequency, contrast)

void NoiseChannel::Initialize(const std::function<int(const std::string&)>& resolveShape, Random& random) {
    shapeIndex = resolveShape(shapeName);
    seed = random.Float(0, 1000);
    phase = random.Float(0, 1000);
}

float NoiseChannel::Advance(float delta, float speed) {
    // Speed 1 is neutral; with frequency 0.15 and response 0.6, speed 2 gives 0.24 cycles per
    // second.
    phase += frequency * delta * (1 + (speed - 1) * speedResponse);
    float base = GradientNoise(phase, seed), fine = GradientNoise(phase * detailFrequency, seed + 137.3f);
    // Contrast stretches around the middle: at 1.8, 0.7 becomes 0.86.
    return Clamp01(contrast * (Lerp(base, fine, Clamp01(detail)) - 0.5f) + 0.5f);
}

float NoiseChannel::Amplitude(float agitation) const {
    return Lerp(amplitudeAtRest, amplitudeAtFull, Clamp01(agitation));
}

float NoiseChannel::Evaluate(float delta, float speed, float agitation) {
    return Advance(delta, speed) * Amplitude(agitation);
}

float NoiseChannel::EvaluateSigned(float delta, float speed, float agitation) {
    return (2 * Advance(delta, speed) - 1) * Amplitude(agitation);
}
