// Where a program stands: for finding out where its time goes, or where it came to grief.
#pragma once

#include <string>
#include <vector>

// The places in the code from which this one was called, the innermost first; returns how many. Also for signal
// handlers, if it was called before.
int CaptureStack(void** places, int most);

// The function that holds this place, as the linker knows it ("_ZN4Peer5FrameEd"), and how far into it the place is;
// without a name, that of its library. Also for signal handlers, if it was called before.
struct FunctionPlace {
    const char* name;
    size_t offset;
};
FunctionPlace FunctionAt(const void* place);

struct CodePlace {
    std::string function, file; // as the compiler knew it; "??" where it doesn't
    int line = 0;
};

// One list for each place: the functions that the compiler joined there, the innermost first. Takes seconds.
std::vector<std::vector<CodePlace>> DescribePlaces(const std::vector<void*>& places);
