// Notices when something no longer gets any nearer to its destination.
#pragma once

#include "engine/objects/Time.h"

#include <limits>

class ProgressWatch {
public:
    void Reset() { *this = {}; }

    // True once the distance hasn't shrunk by `step` for this many seconds
    bool HasStalled(float distance, float step, float seconds) {
        if (distance < _best - step) {
            _best = distance;
            _idle = 0;
            return false;
        }
        _idle += Time::Delta();
        return _idle >= seconds;
    }

private:
    float _best = std::numeric_limits<float>::max(), _idle = 0;
};
