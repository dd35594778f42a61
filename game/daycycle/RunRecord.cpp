/*
 * Registers session hooks that call RunRecord for a new world, with the selected slot, and when
 * the server stops.
 */
#include "game/daycycle/RunRecord.h"

#include "game/save/SaveSlots.h"
#include "game/session/SessionOrder.h"

static void BeginNew() { RunRecord::ServerBeginNew(SaveSlots::Current().selectedSlot); }
static SessionHook s_begin(SessionStep::ServerNewWorld, "RunRecord", &BeginNew);
static SessionHook s_end(SessionStep::ServerStop, "RunRecord", &RunRecord::ServerEnd);
