// The peer's sound as a whole.
#pragma once

#include <functional>

namespace Audio {

// The audio clock: seconds of sound since the start. It counts samples, so that clips can start together on
// one.
double Now();

// Holds all sources but those that ignore it.
void SetPaused(bool paused);
bool IsPaused();

// Hands over all that is heard, as pairs of samples at 48 kHz; on the audio thread, if there is a sound card.
// Without one, sound is only mixed while somebody records.
void Record(std::function<void(const float* stereo, int frames)> listener);
}
