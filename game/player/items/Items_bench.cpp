#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/testing/Bench.h"
#include "game/player/testing/PlayerCrew.h"

namespace {

// How long a host usually needs for a frame, in milliseconds, with this many more items at rest in its hall.
double HostFrame(int items) {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.Run(1);
    host.Do([&] {
        const GameObject& original = *Assets::LoadTemplate("Prefabs/Tools/Shovel");
        for (int i = 0; i < items; ++i) { // around the egg
            Quaternion turn = Quaternion::Euler(0, 7.2f * float(i), 0);
            NetworkServer::Spawn(Instantiate(original, turn * Vector3{0, -1, i < 50 ? 7 : 8.6f}, turn));
        }
    });
    crew.Run(20);
    return UsualTime(501, [&] { host.Frame(0.02); });
}

void ItemsAtRest(benchmark::State& state) {
    double cost = 0;
    for (auto _ : state) cost = HostFrame(100) - HostFrame(0);
    AimForAtMost(state, cost, 0.1, "ms");
}
BENCHMARK(ItemsAtRest)->Name("what 100 loose items at rest add to a host's frame")->Iterations(1);
}
