// The pace at which the night's results are told. Whoever is in a hurry makes it faster; then all that waits on
// it goes faster at once.
//
//     co_await clock.Wait(0.5f);
//     co_await clock.Play(1.8f, [&](float share) { Show(share); }); // from 0 to 1; the last one is exactly 1
#pragma once

#include "engine/objects/Routine.h"

#include <functional>

class CanvasGroup;

class RevealClock {
public:
    float pacing = 1.6f; // every second takes as many
    float speed = 1;

    float Scale() const { return pacing / speed; } // for tweens that start now
    Routine Wait(float seconds) { return Play(seconds, nullptr); }
    Routine Play(float seconds, std::function<void(float share)> step);
    Routine Pop(CanvasGroup& group); // it appears a little too large
};
