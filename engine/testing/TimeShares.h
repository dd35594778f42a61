// How a peer's time on this thread is spread over the folders of the code: "player 18 %, physics 12 %, …".
// Looks a thousand times in each second of work where the thread is, and counts for the game's folder that is
// responsible, or for the engine's where none is.
#pragma once

#include <string>

class Peer;

class TimeShares {
public:
    explicit TimeShares(const Peer& peer); // one at a time
    ~TimeShares();
    std::string Tell(); // of all since the beginning, the largest first; takes some seconds
};
