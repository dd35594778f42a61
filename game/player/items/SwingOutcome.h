#pragma once

#include <cstdint>

// What became of a tool's strike.
enum class SwingOutcome {
    None,        // the tool takes no notice: nothing shows, nothing is worn
    Ineffective, // it landed, and did no work
    Effective    // it did work, and cost the tool a bit of its life
};

// Kinds of strikes, as bits: what is struck may give way to several.
enum class SwingToolKind : int32_t {
    None = 0,
    Pickaxe = 1,
    Shovel = 2,
    Hammer = 4,
    Chisel = 8,
    Wrench = 16,
    Peel = 32,
    Other = 64
};
