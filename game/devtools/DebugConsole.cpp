#include "game/devtools/DebugConsole.h"

#include "engine/base/Log.h"
#include "engine/objects/Peer.h"

namespace {
struct Flags {
    bool cheatsUnlocked = false;
};
PeerLocal<Flags> s_flags;
}

void DebugConsole::Print(std::string_view text) {
    NOT_BUILT("the console's window");
    LogInfo("{}", text);
}

bool& DebugConsole::CheatsUnlocked() { return s_flags->cheatsUnlocked; }
