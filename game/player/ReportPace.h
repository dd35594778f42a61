// When to tell the server what a player's hands are doing. The server accepts only so many messages from each client,
// and on a fast machine one or two in each frame would be more.
#pragma once

#include "engine/objects/Time.h"

class ReportPace {
public:
    bool IsDue() { // at most 60 times a second
        constexpr double Interval = 1.0 / 60, Tolerance = 0.001;
        double now = Time::Unscaled();
        if (now < _next) return false;
        _next = now + Interval - Tolerance;
        return true;
    }

private:
    double _next = 0;
};
