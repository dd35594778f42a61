#include "game/items/NetworkItems.h"

#include "game/session/SessionOrder.h"

static SessionHook s_note(SessionStep::ServerReset, "NetworkItems",
                          &NetworkItems::ServerNoteSceneSpawnPhysics);
static SessionHook s_clear(SessionStep::ServerStop, "NetworkItems", &NetworkItems::ServerClearPendingPockets);
