// How agitated the egg is.
#pragma once

#include "engine/base/Log.h"

namespace AgitationManager {
inline float Agitation01() { // 0 calm, 1 at its most
    NOT_BUILT("the egg's agitation");
    return 0;
}
}
