// The clocks behind Time.h. Only the frame loop moves them.
#pragma once

#include <cstdint>

struct Clocks {
    static Clocks& Current();

    double unscaled = 0, scaled = 0, fixed = 0, sceneStart = 0;
    float delta = 0, unscaledDelta = 0, scale = 1;
    int64_t frame = 0;
    bool inPhysicsStep = false;

    void Advance(double seconds);
    // A physics step is due whenever scaled time has advanced by its length.
    bool BeginPhysicsStep();
    void EndPhysicsStep() { inPhysicsStep = false; }
};
