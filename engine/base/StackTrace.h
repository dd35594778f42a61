// Where a program currently is: for finding out where its time goes, or where it crashed.
#pragma once

#include <string>
#include <vector>

// The call stack, innermost place first; returns the number of places. Signal handlers can use it too, if it
// has been called before.
int CaptureStack(void** places, int most);

// The function that contains this place, as the linker knows it ("_ZN4Peer5FrameEd"), and how far into it the
// place is; without a name, its library's. Signal handlers can use it too, if it has been called before.
struct FunctionPlace {
    const char* name;
    size_t offset;
};
FunctionPlace FunctionAt(const void* place);

struct CodePlace {
    std::string function, file; // as the compiler knew it; "??" where it doesn't
    int line = 0;
};

// One list for each place: the functions that the compiler inlined there, innermost first. Takes seconds.
std::vector<std::vector<CodePlace>> DescribePlaces(const std::vector<void*>& places);
