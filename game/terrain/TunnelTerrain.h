// The earth round the tunnels.
#pragma once

#include "game/economy/ResourceType.h"

namespace TunnelTerrain {
inline bool IsTunnelResource(ResourceType) { return false; } // there are no tunnels yet
}
