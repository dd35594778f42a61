// What the lists of games to join read from a lobby. It all comes from the lobby's host, who could be anybody.
#pragma once

#include <cstdint>

namespace LobbyFacts {

struct Crew {
    int players = 0, seats = 0;
    bool HasRoom() const { return players < seats; }
};
Crew CrewOf(uint64_t lobby);

// True if the host has recently reported that it is there, or, in older games, never does.
bool MayBeAlive(uint64_t lobby);
}
