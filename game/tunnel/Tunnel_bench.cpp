/*
 * Measures digs by a host who plays alone. Each round times one RequestDig at a random place and
 * then lets the game run on untimed; the holes stay, so later digs meet earth that is already
 * partly gone.
 */
#include "engine/math/Random.h"
#include "engine/testing/Bench.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/tunnel/TunnelTerrain.h"

#include <chrono>

// What a dig costs the host, including crumbs, new meshes and the pieces that come out
static void TunnelDig(benchmark::State& state) {
    PlayerCrew crew(1);
    crew.RunUntil([&] { return crew.Host().InWorld(); }, 60);
    // A fixed seed gives each run the same places.
    Random random(1);
    for (auto _ : state) {
        crew.Host().Do([&] {
            TunnelTerrain& tunnel = *TunnelTerrain::Instance();
            Vector3 place{random.Float(-33, -24), random.Float(0.2f, 2.5f), random.Float(11, 13)};
            auto start = std::chrono::steady_clock::now();
            tunnel.RequestDig(place, 1, 0.5f, {1, 0, 0}, {});
            // Hands over the time of the call alone, without finding the tunnel or choosing the
            // place.
            state.SetIterationTime(
                std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
        });
        crew.Run(0.1);
    }
    AimForTime(state, 2);
}
BENCHMARK(TunnelDig)->Name("a dig in the tunnel")->UseManualTime()->Iterations(100);
