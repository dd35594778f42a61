// Who slept in which bed.
#pragma once

#include "engine/base/Log.h"

namespace BedRecord {
inline void Reset() { NOT_BUILT("bed record"); }
}
