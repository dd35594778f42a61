// What the lists of games to join read from a lobby. All of it comes from the lobby's host, who may be anybody.
#pragma once

#include <cstdint>

namespace LobbyFacts {

struct Crew {
    int players = 0, seats = 0;
    bool HasRoom() const { return players < seats; }
};
Crew CrewOf(uint64_t lobby);

// The host has told not long ago that it is there, or, for older games, never tells.
bool MayBeAlive(uint64_t lobby);
}
