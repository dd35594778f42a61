// How a peer's time on this thread is spread over the folders of the code: "player 18 %, physics 12 %, …".
// Checks where the thread is a thousand times per second of work, and counts it for the game's folder that is
// responsible, or for the engine's if there is none.
#pragma once

#include <string>

class Peer;

class TimeShares {
public:
    explicit TimeShares(const Peer& peer); // one at a time
    ~TimeShares();
    std::string Tell(); // of everything since the start, largest first; takes a few seconds
};
