// Plans and runs what happens to the facility on each day.
#pragma once

#include "game/save/SaveManager.h"

namespace EventDirector {
inline int CurrentDay() { return SaveManager::Today() + 1; } // from 1
}
