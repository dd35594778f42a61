#include "engine/jobs/Kernel.h"
#include "engine/jobs/Workers.h"
#include "engine/testing/Bench.h"

namespace {
void EmptyLoop(benchmark::State& state) {
    for (auto _ : state) ParallelFor(8, [](int i) { benchmark::DoNotOptimize(i); });
    AimForTime(state, 0.05);
}
BENCHMARK(EmptyLoop)->Name("handing work to all workers and back");

struct Smooth {
    const float* from;
    float* to;
    void operator()(Vector3Int at) const {
        int i = at.x + 37 * (at.y + 55 * at.z);
        to[i] = (from[i - 1] + from[i + 1] + from[i - 37] + from[i + 37] + from[i - 37 * 55] +
                 from[i + 37 * 55]) /
                6;
    }
};

void SmoothField(benchmark::State& state) {
    std::vector<float> from(37 * 55 * 37, 1.0f), to(from.size());
    for (auto _ : state) RunKernel(Smooth{from.data(), to.data()}, {1, 1, 1}, {35, 53, 35});
    AimForTime(state, 0.2);
}
BENCHMARK(SmoothField)->Name("a small kernel over 37 x 55 x 37 cells");
}
