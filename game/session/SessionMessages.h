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

// Why the connection is about to end, as a text's key.
struct DisconnectReasonMessage {
    std::string messageKey;
    RECORD(DisconnectReasonMessage);
};

// The server decides what a player has achieved; the player's own client tells the platform it runs on.
struct AchievementMessage {
    std::string id;
    RECORD(AchievementMessage);
};

struct StatMessage {
    std::string stat;
    int32_t amount = 0;
    bool batched = false;
    RECORD(StatMessage);
};

struct FloatStatMessage {
    std::string stat;
    float amount = 0;
    RECORD(FloatStatMessage);
};

struct StatBitsMessage {
    std::string maskStat, countStat;
    int32_t bits = 0;
    RECORD(StatBitsMessage);
};

struct LeaderboardScoreMessage {
    std::string board;
    int32_t score = 0;
    bool lowerIsBetter = false;
    std::optional<std::vector<int32_t>> details;
    RECORD(LeaderboardScoreMessage);
};

struct LeaderboardSyncMessage {
    RECORD(LeaderboardSyncMessage);
};
