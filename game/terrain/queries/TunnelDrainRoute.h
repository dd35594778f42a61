// The way out of the tunnels, for loose pieces.
#pragma once

#include "engine/math/Vector.h"

namespace TunnelDrainRoute {
// The direction from here, and how many centimetres are left. False where nothing is led any more; a lower
// `stopFraction` leads nearer to the end.
inline bool TryGetDrainDirection(Vector3 /*worldPos*/, float /*stopFraction*/, Vector3& /*direction*/,
                                 int& /*remainingCm*/) {
    return false; // there are no tunnels yet
}
}
