// What each player keeps in which pocket.
#pragma once

#include "engine/base/Log.h"

namespace HotbarSlots {
inline void Reset() { NOT_BUILT("hotbar slots"); }
}
