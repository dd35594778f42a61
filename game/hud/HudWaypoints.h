// Marks on the local player's screen that lead to places.
#pragma once

#include "engine/base/Log.h"
#include "game/hud/WaypointTarget.h"

namespace HudWaypoints {
inline void Show(const WaypointTarget&) { NOT_BUILT("marks that lead to places"); }
inline void MarkDone(const std::string& /*id*/) { NOT_BUILT("marks that lead to places"); }
}
