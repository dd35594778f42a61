// The clocks of the current peer. Clocks are doubles, steps are floats.
#pragma once

#include <cstdint>

namespace Time {
double Now();        // scaled seconds; stands still at time scale 0
double Unscaled();   // real seconds since start
double SinceScene(); // scaled seconds since the active scene loaded
double Fixed();      // scaled time of the last physics step
int64_t FrameNumber();

float Delta();         // this frame's scaled step; inside a physics step, that step
float UnscaledDelta(); // this frame's real step, capped too
constexpr float FixedDelta = 0.02f;
constexpr float MaxDelta = 1.0f / 3.0f; // a longer frame counts as this

float Scale();
void SetScale(float scale);
}
