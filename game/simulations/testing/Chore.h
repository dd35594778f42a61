// Something that workers do over and over during the day. Each is a routine in a file of its own in the folder chores,
// and nothing else refers to it:
//
//     static Routine Sweep(Worker& me) {
//         bool isReady = false;
//         co_await me.Take<Broom>(isReady);
//         if (!isReady) co_return; // there isn't one; another chore comes next
//         co_await me.WalkTo({0, 0, -16});
//         co_await me.Strike({0, 0, -15}, "leftButton", 3);
//     }
//     static Chore s_sweep("sweeps", {.digger = 1, .builder = 4}, Sweep);
//
// With EGGSHIFT_CHORES=sweeps,draws, a crew does only those. Workers give up what they can't do.
#pragma once

#include "engine/objects/Routine.h"

#include <string>
#include <vector>

class Worker;

struct Chore {
    // How often a worker of each trade does it, relative to other chores. Trades change every day.
    struct Shares {
        float opener = 0, digger = 0, builder = 0;
    };

    std::string name;
    Shares shares;
    Routine (*work)(Worker& me);

    Chore(std::string name, Shares shares, Routine (*work)(Worker& me));
    static const std::vector<Chore*>& All(); // sorted by name
};
