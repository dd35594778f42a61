// How agitated the egg is.
#pragma once

#include "engine/base/Log.h"
#include "engine/math/Vector.h"

namespace AgitationManager {
inline float Agitation01() { // 0 calm, 1 at its most
    NOT_BUILT("the egg's agitation");
    return 0;
}
// On the server: as much work as so many digs was done there.
inline void ServerAddDigs(Vector3, float) { NOT_BUILT("the egg's agitation"); }
}
