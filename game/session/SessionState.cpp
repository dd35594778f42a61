#include "game/session/SessionState.h"

static PeerLocal<SessionState> s_state;

SessionState& SessionState::Current() { return *s_state; }
