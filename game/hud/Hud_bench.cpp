#include "engine/objects/GameObject.h"
#include "engine/testing/Bench.h"
#include "engine/ui/canvas/Canvas.h"
#include "game/player/testing/PlayerCrew.h"

#include <algorithm>
#include <chrono>

namespace {

// How long a player's frame usually takes in the hall, in milliseconds.
double Frame(bool withHud) {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    host.BeginShift();
    crew.Run(1);
    host.Stand({0, 0, -16}, {0, 5, 0});
    crew.Run(20);
    if (!withHud)
        host.Do([] {
            for (Canvas* canvas : std::vector(Canvas::All()))
                if (canvas->IsRoot() && canvas->kind == Canvas::OnScreen) canvas->gameObject.SetActive(false);
        });
    std::vector<double> times;
    for (int i = 0; i < 301; ++i) {
        auto start = std::chrono::steady_clock::now();
        host.Frame(0.02);
        times.push_back(
            std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    }
    std::nth_element(times.begin(), times.begin() + 150, times.end());
    return times[150];
}

void Hud(benchmark::State& state) {
    double cost = 0;
    for (auto _ : state) cost = Frame(true) - Frame(false);
    AimForAtMost(state, cost, 0.15, "ms");
}
BENCHMARK(Hud)->Name("what a full HUD costs in a frame in which nothing on it changes")->Iterations(1);
}
