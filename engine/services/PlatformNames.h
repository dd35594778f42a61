// The names that a game's makers have to enter at the players' platform, so that it knows them.
#pragma once

#include "engine/data/Type.h"

#include <string>
#include <vector>

struct PlatformNames {
    static PlatformNames Load(); // from the current content's Data/platform

    std::vector<std::string> achievements;
    std::vector<std::string> stats, floatStats;
    std::vector<std::string> boards, boardsOfTimes; // lower is better on the latter
    std::vector<std::string> displays;              // what "steam_display" can say about a player
    RECORD(PlatformNames);
};
