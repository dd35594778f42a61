// The pace at which the night's results are shown. A player in a hurry can speed it up, which affects everything that
// is waiting on it at once.
//
//     co_await clock.Wait(0.5f);
//     co_await clock.Play(1.8f, [&](float share) { Show(share); }); // from 0 to 1; the last one is exactly 1
#pragma once

#include "engine/objects/Routine.h"

#include <functional>

class CanvasGroup;

class RevealClock {
public:
    float pacing = 1.6f; // how long each second takes
    float speed = 1;

    float Scale() const { return pacing / speed; } // for tweens that start now
    Routine Wait(float seconds) { return Play(seconds, nullptr); }
    Routine Play(float seconds, std::function<void(float share)> step);
    Routine Pop(CanvasGroup& group, float overshoot = 0.18f); // appears, a little too large at first
};
