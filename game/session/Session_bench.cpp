#include "engine/testing/Bench.h"
#include "game/session/testing/SessionCrew.h"

#include <chrono>

namespace {

double WallSeconds() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

void IdleInFacility(benchmark::State& state) {
    SessionCrew crew(4);
    crew.Run(1);
    constexpr double simulated = 20;
    double wall = 0;
    for (auto _ : state) {
        double start = WallSeconds();
        crew.Run(simulated);
        wall += WallSeconds() - start;
    }
    AimForAtLeast(state, simulated * double(state.iterations()) / wall, 20, "x real time");
}
BENCHMARK(IdleInFacility)
    ->Name("a host and three clients idle in the facility, each on a core")
    ->Iterations(1);
}
