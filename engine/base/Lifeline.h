// Brings the program back from another's world that is too much for it: a frame in it doesn't end, it fills the memory,
// or it finds a fault that ends the program. The program leaves its crash note and starts anew.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

class Lifeline {
public:
    // The main thread says how the program starts anew, after LeaveCrashNote. Without this the rest does nothing.
    static void Prepare(std::vector<std::string> arguments);

    static void Hold();  // each frame in another's world
    static void LetGo(); // at home again

    static void Pull(); // as the program crashes: returns only if the line isn't held

    // Several times what any world needs with all that crews do to it, on slow computers too.
    static inline double longestHold = 60; // seconds in which hardly a frame ends
    static inline size_t mostMemory = size_t(2) << 30;
};
