#include "game/audio/PAHistory.h"

#include "game/session/SessionOrder.h"

static SessionHook s_reset(SessionStep::ServerReset, "PAHistory", &PAHistory::Reset);
