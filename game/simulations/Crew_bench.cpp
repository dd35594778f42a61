#include "engine/testing/Bench.h"
#include "engine/testing/TimeShares.h"
#include "game/simulations/testing/Worker.h"

#include <chrono>

namespace {

double WallSeconds() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

void WorkingCrew(benchmark::State& state) {
    PlayerCrew crew(4);
    crew.AwaitWorlds();
    for (size_t i = 0; i < crew.Size(); ++i) Worker::Begin(crew[i], uint32_t(i));
    crew.Run(60); // until they are at work
    constexpr double simulated = 60;
    double wall = 0;
    for (auto _ : state) {
        TimeShares shares(crew.Host().peer);
        double start = WallSeconds();
        crew.Run(simulated);
        wall += WallSeconds() - start;
        Remark("the host's frames: " + shares.Tell());
    }
    AimForAtLeast(state, simulated * double(state.iterations()) / wall, 10, "x real time");
}
BENCHMARK(WorkingCrew)->Name("a host and three clients at work, each on a core")->Iterations(1);
}
