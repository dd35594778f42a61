// Loads and saves the whole world.
#pragma once

namespace SaveManager {
inline bool LoadInProgress() { return false; } // nothing is saved yet, see SaveSlots.cpp
inline float LoadProgress() { return 1; }
inline int CurrentDay() { return 0; } // how many nights were saved since the world began
}
