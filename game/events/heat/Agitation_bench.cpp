/*
 * Times AgitationManager::ServerAddDigs in a hosted world with a crew of one, at one dig per
 * iteration.
 */
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/testing/Bench.h"
#include "game/events/heat/AgitationManager.h"
#include "game/player/testing/PlayerCrew.h"

// What a dig costs because the egg minds it.
static void Dig(benchmark::State& state) {
    PlayerCrew crew(1);
    crew.RunUntil([&] { return crew.Host().InWorld() && crew.Host().HasWorld(); }, 60);
    crew.Host().Do([&] {
        // The fixed seed gives each run the same sequence of places, so that timings can be
        // compared.
        Random random(1);
        for (auto _ : state)
            AgitationManager::ServerAddDigs(Vector3{0, 6.5f, 0} + random.OnSphere() * 4, 1);
    });
    AimForTime(state, 0.005);
}
BENCHMARK(Dig)->Name("a dig's agitation and heat");
