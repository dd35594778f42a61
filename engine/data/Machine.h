// What this computer is, as plain texts for reports and logs.
#pragma once

#include <string>

struct Machine {
    std::string system;    // such as "Debian GNU/Linux 12 (bookworm), Linux 6.1.0"
    std::string processor; // as its maker calls it
    int cores = 1;         // that run threads
    int memoryMB = 0;

    static const Machine& This();
};
