// Brings the program back from another player's world that is too much for it: a frame there never ends, it
// fills the memory, or it triggers a crash. The program leaves its crash note and restarts.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

class Lifeline {
public:
    // To be called by the main thread after LeaveCrashNote, with the arguments to restart with. Without it
    // the rest does nothing.
    static void Prepare(std::vector<std::string> arguments);

    static void Hold();  // each frame in another player's world
    static void LetGo(); // at home again

    static void Pull(); // as the program crashes: only returns if the line isn't held

    // Several times what any world needs with everything that crews do to it, even on slow computers.
    static inline double longestHold = 60; // seconds with hardly a frame finished
    static inline size_t mostMemory = size_t(2) << 30;
};
