// A shape that wavers: a bend, a tail, an antenna. The faster and the more agitated its owner, the wilder it moves.
#pragma once

#include "engine/data/Type.h"

#include <functional>
#include <string>

class Random;

struct NoiseChannel {
    std::string shapeName = "Bend";                    // if empty, the owner applies the value itself
    float amplitudeAtRest = 20, amplitudeAtFull = 100; // percent, depending on agitation
    float frequency = 0.15f, speedResponse = 0.6f;     // cycles per second, and how much speed adds to them
    float detail = 0.3f, detailFrequency = 3, contrast = 1.8f;
    RECORD(NoiseChannel);

    static NoiseChannel DefaultBend() { return {"Bend", 18, 70, 0.13f, 0.55f, 0.28f, 3, 1.8f}; }
    static NoiseChannel DefaultTail() { return {"Tail", 28, 100, 0.3f, 0.8f, 0.38f, 3.5f, 2}; }
    static NoiseChannel DefaultSway() { return {"", 12, 30, 0.16f, 0.4f, 0.2f, 2.5f, 1.5f}; }
    static NoiseChannel DefaultAntenna(std::string shape) {
        return {std::move(shape), 40, 100, 0.55f, 0.75f, 0.5f, 4.5f, 2.2f};
    }

    void Initialize(const std::function<int(const std::string&)>& resolveShape, Random& random);
    float Evaluate(float delta, float speed, float agitation);       // 0 to the amplitude
    float EvaluateSigned(float delta, float speed, float agitation); // either way

    int shapeIndex = -1;
    float phase = 0, seed = 0;

private:
    float Advance(float delta, float speed);
    float Amplitude(float agitation) const;
};
