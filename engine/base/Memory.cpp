#include "engine/base/Memory.h"

#include <fstream>
#include <malloc.h>
#include <unistd.h>

void KeepFreedMemory() {
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
    mallopt(M_TRIM_THRESHOLD, 256 << 20);
}

size_t ResidentBytes() {
    std::ifstream file("/proc/self/statm");
    size_t all = 0, resident = 0; // pages
    file >> all >> resident;
    return resident * size_t(sysconf(_SC_PAGESIZE));
}
