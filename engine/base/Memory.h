// How the program deals with the system's memory.
#pragma once

#include <cstddef>

// What a frame frees the next one needs again: it stays with the program. Call it first in main().
void KeepFreedMemory();

size_t ResidentBytes(); // that the program has of the computer's memory
