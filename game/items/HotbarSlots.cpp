#include "game/items/HotbarSlots.h"

#include "game/session/SessionOrder.h"

static SessionHook s_reset(SessionStep::ServerReset, "HotbarSlots", &HotbarSlots::Reset);
