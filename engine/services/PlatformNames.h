// What a game's makers enter at the players' platform, so that it knows what the game speaks of.
#pragma once

#include "engine/data/Type.h"

#include <string>
#include <vector>

struct PlatformNames {
    static PlatformNames Load(); // those of the present content: Data/platform

    std::vector<std::string> achievements;
    std::vector<std::string> stats, floatStats;
    std::vector<std::string> boards, boardsOfTimes; // less is better on the latter
    std::vector<std::string> displays;              // what "steam_display" may say of a player
    RECORD(PlatformNames);
};
