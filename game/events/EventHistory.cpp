#include "game/events/EventHistory.h"

#include "game/session/SessionOrder.h"

static SessionHook s_reset(SessionStep::ServerReset, "EventHistory", &EventHistory::Reset);
