// How the program deals with the system's memory.
#pragma once

// What a frame frees the next one needs again: it stays with the program. Call it first in main().
void KeepFreedMemory();
