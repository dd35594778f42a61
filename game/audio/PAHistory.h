// Which announcements this world has heard.
#pragma once

#include "engine/base/Log.h"

namespace PAHistory {
inline void Reset() { NOT_BUILT("announcement history"); }
}
