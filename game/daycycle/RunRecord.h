// What a run achieved, from its first day to its ending.
#pragma once

#include "engine/base/Log.h"

namespace RunRecord {
inline void ServerBeginNew(int slot) {
    (void)slot;
    NOT_BUILT("run records");
}
inline void ServerNoteCrew(int size) {
    (void)size;
    NOT_BUILT("run records");
}
inline void ServerEnd() { NOT_BUILT("run records"); }
}
