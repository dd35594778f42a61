// One-line hints for the local player.
#pragma once

#include "engine/base/Log.h"

namespace Tips {
inline void Show(std::string_view key) { // unless this player has seen it
    (void)key;
    NOT_BUILT("tips");
}

// Unless the tip was shown so short a time ago, or that often in this world; 0 means no limit.
inline void ShowRepeating(std::string_view key, float cooldownSeconds, int maxPerSave) {
    (void)key, (void)cooldownSeconds, (void)maxPerSave;
    NOT_BUILT("tips");
}
}
