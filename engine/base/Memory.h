// How the program uses the system's memory.
#pragma once

#include <cstddef>

// Keeps the memory that a frame frees, since the next one needs it again. Call it first in main().
void KeepFreedMemory();

size_t ResidentBytes(); // the program's share of the computer's memory
