// What can be upgraded on the facility's scanner.
#pragma once

#include "engine/data/Type.h"

enum class ScannerUpgrade : int32_t {
    Depth, // into the egg
    Spread,
    RevealDuration, // of what was found
    Cooldown,
    Sensitivity // which resources it finds at all
};
ENUM(ScannerUpgrade);
