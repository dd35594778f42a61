// What host and clients tell each other about the session itself.
#pragma once

#include "engine/data/Type.h"
#include "game/session/GameMode.h"
#include "game/session/Season.h"

struct WorldSeedMessage {
    int32_t value = 0;
    bool legacy = false;
    RECORD(WorldSeedMessage);
};

struct SeasonMessage {
    Holiday holiday = Holiday::None;
    bool oneDay = false;
    RECORD(SeasonMessage);
};

// Why the connection is about to end, as the key of a text.
struct DisconnectReasonMessage {
    std::string messageKey;
    RECORD(DisconnectReasonMessage);
};
