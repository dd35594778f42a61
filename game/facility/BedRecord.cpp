#include "game/facility/BedRecord.h"

#include "game/session/SessionOrder.h"

static SessionHook s_reset(SessionStep::ServerReset, "BedRecord", &BedRecord::Reset);
