// Plans and runs what happens to the facility on each day.
#pragma once

#include "engine/base/Log.h"

namespace EventDirector {
inline int CurrentDay() { // from 1
    NOT_BUILT("days that are counted");
    return 1;
}
}
