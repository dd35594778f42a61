// Which tips each player has seen in this world.
#pragma once

#include "engine/base/Log.h"

namespace TipsHistory {
inline void Reset(bool loadingSave) {
    (void)loadingSave;
    NOT_BUILT("tips history");
}
}
