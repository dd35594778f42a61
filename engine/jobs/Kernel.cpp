#include "engine/jobs/Kernel.h"

#include "engine/jobs/Workers.h"

#include <fstream>
#include <thread>

void ForEachRow(Vector3Int min, Vector3Int size, const std::function<void(int, int, int, int)>& row) {
    if (size.x <= 0 || size.y <= 0 || size.z <= 0) return;

    // Each piece of work is a run of rows, long enough to be worth handing to another thread.
    constexpr int cellsPerPiece = 2048;
    int rows = size.y * size.z;
    int rowsPerPiece = std::max(1, cellsPerPiece / size.x);
    ParallelFor((rows + rowsPerPiece - 1) / rowsPerPiece, [&](int piece) {
        int end = std::min(rows, (piece + 1) * rowsPerPiece);
        for (int i = piece * rowsPerPiece; i < end; ++i)
            row(min.x, min.y + i % size.y, min.z + i / size.y, size.x);
    });
}

const ComputeDevice& ComputeDevice::Get() {
    static const ComputeDevice device = [] {
        ComputeDevice read{"unknown processor", "Processor", "unknown", ""};
        read.version = fmt::format("{} threads", std::thread::hardware_concurrency());
        std::ifstream file("/proc/cpuinfo");
        for (std::string line; std::getline(file, line) && !line.empty();) {
            size_t colon = line.find(": ");
            if (colon == line.npos) continue;
            if (line.starts_with("model name")) read.name = line.substr(colon + 2);
            if (line.starts_with("vendor_id")) read.vendor = line.substr(colon + 2);
        }
        return read;
    }();
    return device;
}
