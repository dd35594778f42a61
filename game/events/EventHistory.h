// Which world events this world has seen.
#pragma once

#include "engine/base/Log.h"

namespace EventHistory {
inline void Reset() { NOT_BUILT("event history"); }
}
