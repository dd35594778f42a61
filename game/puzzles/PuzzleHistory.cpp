#include "game/puzzles/PuzzleHistory.h"

#include "game/session/SessionOrder.h"

static SessionHook s_reset(SessionStep::ServerReset, "PuzzleHistory", &PuzzleHistory::Reset);
