// What each resource is worth today.
#pragma once

#include "engine/base/Log.h"

namespace ResourcePricing {
inline void Clear() { NOT_BUILT("resource pricing"); }
}
