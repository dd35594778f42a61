#include "engine/data/Machine.h"

#include <fstream>
#include <sys/utsname.h>
#include <thread>
#include <unistd.h>

namespace {

// What follows `name` and a sign such as ':' or '=' in a file with such lines, without quotes.
std::string ValueIn(const char* path, std::string_view name) {
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);) {
        if (!line.starts_with(name)) continue;
        size_t first = line.find_first_not_of(" \t:=\"", name.size());
        if (first == line.npos) return "";
        return line.substr(first, line.find_last_not_of(" \t\"") - first + 1);
    }
    return "";
}
}

const Machine& Machine::This() {
    static const Machine machine = [] {
        utsname kernel{};
        uname(&kernel);
        Machine facts;
        std::string kernelName = std::string(kernel.sysname) + " " + kernel.release;
        std::string distribution = ValueIn("/etc/os-release", "PRETTY_NAME");
        facts.system = distribution.empty() ? kernelName : distribution + ", " + kernelName;
        facts.processor = ValueIn("/proc/cpuinfo", "model name");
        if (facts.processor.empty()) facts.processor = kernel.machine;
        facts.cores = std::max(1, int(std::thread::hardware_concurrency()));
        facts.memoryMB = int(uint64_t(sysconf(_SC_PHYS_PAGES)) * uint64_t(sysconf(_SC_PAGESIZE)) >> 20);
        return facts;
    }();
    return machine;
}
