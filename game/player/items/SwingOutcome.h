#pragma once

#include <cstdint>

// The outcome of a tool's strike.
enum class SwingOutcome {
    None,        // ignored: no effects, no wear
    Ineffective, // it landed, but achieved nothing
    Effective    // it achieved something, and wore the tool
};

// Kinds of strikes, as bits, as things can give way to several.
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
