// How much can be done in one frame.
#pragma once

#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"

#include <chrono>
#include <utility>

// Limits time. On a virtual clock each step counts as a millisecond, so that a test always has the same
// result.
class FrameBudget {
public:
    explicit FrameBudget(int milliseconds) : _milliseconds(milliseconds) { Restart(); }

    void Restart() { _start = Clock::now(), _steps = 0; }
    bool IsUsedUp() { // call it after each step
        if (!Peer::Current().options.realTime) return ++_steps >= _milliseconds;
        return Clock::now() - _start >= std::chrono::milliseconds(_milliseconds);
    }

private:
    using Clock = std::chrono::steady_clock;
    const int _milliseconds;
    Clock::time_point _start;
    int _steps = 0;
};

// Limits the number.
class FrameCount {
public:
    bool Allows(int most) {
        if (std::exchange(_frame, Time::FrameNumber()) != Time::FrameNumber()) _count = 0;
        return ++_count <= most;
    }

private:
    int64_t _frame = -1;
    int _count = 0;
};
