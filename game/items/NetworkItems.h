// What players hold and carry, as the server keeps it.
#pragma once

#include "engine/base/Log.h"
#include "engine/net/Connection.h"

namespace NetworkItems {
inline void ServerNoteSceneSpawnPhysics() { NOT_BUILT("held items"); }
inline void ServerClearPendingPockets() { NOT_BUILT("held items"); }
inline void ServerReleaseAll(Connection& leaver) {
    (void)leaver;
    NOT_BUILT("held items");
}
}
