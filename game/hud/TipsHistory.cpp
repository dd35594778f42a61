#include "game/hud/TipsHistory.h"

#include "game/save/SaveSlots.h"
#include "game/session/SessionOrder.h"

static void Begin() { TipsHistory::Reset(!SaveSlots::Current().startNewGame); }
static SessionHook s_begin(SessionStep::ServerBegin, "TipsHistory", &Begin);
