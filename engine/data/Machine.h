// What this computer is, as plain texts for reports and logs.
#pragma once

#include <string>

struct Machine {
    std::string system;    // such as "Debian GNU/Linux 12 (bookworm), Linux 6.1.0"
    std::string processor; // its maker's name for it
    int cores = 1;         // number of hardware threads
    int memoryMB = 0;

    static const Machine& This();
};
