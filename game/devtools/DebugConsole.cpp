#include "game/devtools/DebugConsole.h"

#include "engine/objects/Peer.h"

namespace {
struct Flags {
    bool cheatsUnlocked = false;
};
PeerLocal<Flags> s_flags;
}

bool& DebugConsole::CheatsUnlocked() { return s_flags->cheatsUnlocked; }
