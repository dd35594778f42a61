// The report that a session writes about itself.
#pragma once

#include "engine/base/Log.h"

namespace PlaytestReport {
inline void BeginHost(bool newGame) {
    (void)newGame;
    NOT_BUILT("playtest reports");
}
inline void BeginClient() { NOT_BUILT("playtest reports"); }
inline void ConnectFailed() { NOT_BUILT("playtest reports"); }
inline void End(std::string_view reason) {
    (void)reason;
    NOT_BUILT("playtest reports");
}
}
