// The peer's sound as a whole.
#pragma once

#include <functional>

namespace Audio {

// The audio clock: seconds of sound since the start. It counts samples, so that clips can start on exactly
// the same one.
double Now();

// Holds all sources except those that ignore it.
void SetPaused(bool paused);
bool IsPaused();

// Hands over everything that is heard, as pairs of samples at 48 kHz; on the audio thread, if there is a
// sound card. Without one, sound is only mixed while it is being recorded.
void Record(std::function<void(const float* stereo, int frames)> listener);
}
