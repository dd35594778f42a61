// How long a routine may work in one frame. On a virtual clock each step counts as a millisecond, so that a
// test gives the same result every time.
#pragma once

#include "engine/objects/Peer.h"

#include <chrono>

class FrameBudget {
public:
    explicit FrameBudget(int milliseconds) : _milliseconds(milliseconds) { Restart(); }

    void Restart() { _start = Clock::now(), _steps = 0; }
    bool IsUsedUp() { // after each step
        if (!Peer::Current().options.realTime) return ++_steps >= _milliseconds;
        return Clock::now() - _start >= std::chrono::milliseconds(_milliseconds);
    }

private:
    using Clock = std::chrono::steady_clock;
    const int _milliseconds;
    Clock::time_point _start;
    int _steps = 0;
};
