// The current peer's clocks. Clocks are doubles, steps are floats.
#pragma once

#include <cstdint>

namespace Time {
double Now();        // scaled seconds; stops at time scale 0
double Unscaled();   // real seconds since start
double SinceScene(); // scaled seconds since the active scene loaded
double Fixed();      // scaled time of the last physics step
int64_t FrameNumber();

float Delta();         // this frame's scaled step; inside a physics step, that step
float UnscaledDelta(); // this frame's real step, also capped
constexpr float FixedDelta = 0.02f;
constexpr float MaxDelta = 1.0f / 3.0f; // longer frames count as this

float Scale();
void SetScale(float scale);
}
