#include "engine/objects/GameObject.h"
#include "engine/testing/Bench.h"
#include "engine/ui/canvas/Canvas.h"
#include "game/player/testing/PlayerCrew.h"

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
    return UsualTime(301, [&] { host.Frame(0.02); });
}

void Hud(benchmark::State& state) {
    double cost = 0;
    for (auto _ : state) cost = Frame(true) - Frame(false);
    AimForAtMost(state, cost, 0.15, "ms");
}
BENCHMARK(Hud)->Name("what a full HUD costs in a frame in which nothing on it changes")->Iterations(1);
}
