// Which world events this world has seen.
#pragma once

#include "engine/base/Log.h"
#include "game/economy/ResourceType.h"

namespace EventHistory {
inline void Reset() { NOT_BUILT("event history"); }
inline void RecordSold(ResourceType) { NOT_BUILT("event history"); } // the shortage picks among these
}
