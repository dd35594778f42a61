/*
 * Measures what pickups cost: lying still, rolling, being sent to a joiner and being searched
 * after a dig. The first two compare the host's frame time before and after the pickups are added.
 * The joiner is timed on the crew's clock, and the dig by the benchmark loop itself. Each
 * benchmark builds its own crew, so none inherits pickups from another.
 */
#include "engine/math/Random.h"
#include "engine/net/NetworkTemplates.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Rigidbody.h"
#include "engine/testing/Bench.h"
#include "game/pickups/GenericPickup.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/player/testing/PlayerCrew.h"

#include <chrono>

namespace {

// Milliseconds that the host's frame takes, in the fastest of several rounds.
double FrameTime(PlayerCrew& crew) {
    double fastest = 1e9;
    // Eight rounds of 50 frames each. The fastest is the one least disturbed by other work on the
    // machine.
    for (int round = 0; round < 8; ++round) {
        auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < 50; ++i) crew.Frame();
        std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
        fastest = std::min(fastest, time.count() / 50);
    }
    return fastest;
}

// As in a loaded world, spread over the hall.
void LayOut(PlayerCrew& crew, int count) {
    crew.Host().Do([&] {
        GameObject* crystal = Assets::LoadTemplate("Prefabs/Pickups/Crystal");
        ResourcePickupSaveData data;
        // The fixed seed puts the pickups in the same places on every run, which keeps results
        // comparable.
        Random random(5);
        for (int i = 0; i < count; ++i)
            data.pickups.push_back({.id = i,
                                    .type = ResourceType::EggChalaziteCrystal,
                                    .sourceId = int(NetworkTemplates::IdOf(*crystal)),
                                    .position = {random.Float(-17, 17), 0.1f, random.Float(14, 17)}});
        // Loading clears what was there, so a second call replaces the pickups instead of adding
        // to them.
        ResourcePickupManager::Instance()->LoadSaveData(data);
    });
}

void RestingPickups(benchmark::State& state) {
    PlayerCrew crew(1);
    crew.Run(3);
    double added = 0;
    for (auto _ : state) {
        double before = FrameTime(crew);
        LayOut(crew, 500);
        // Gives the work of loading a second to die down, so that the frames measured next show
        // pickups at rest.
        crew.Run(1);
        added = FrameTime(crew) - before;
    }
    AimForAtMost(state, added, 0.2, "ms a frame");
}
// A second iteration would find the 500 pickups already there in its first measurement and report
// almost no difference.
BENCHMARK(RestingPickups)->Name("what 500 resting pickups add to a host's frame")->Iterations(1);

void RollingPickups(benchmark::State& state) {
    PlayerCrew crew(1);
    crew.Run(3);
    double added = 0;
    for (auto _ : state) {
        double before = FrameTime(crew);
        std::vector<Rigidbody*> bodies;
        crew.Host().Do([&] {
            GameObject* crystal = Assets::LoadTemplate("Prefabs/Pickups/Crystal");
            // Five rows of 20, with 1 m between neighbours and 0.6 m between rows.
            for (int i = 0; i < 100; ++i)
                bodies.push_back(
                    GenericPickup::ServerSpawn(crystal, {float(i % 20) - 10, 0.5f, 14 + float(i / 20) * 0.6f},
                                               {}, {1, 0, 0}, 4)
                        ->Rb());
        });
        double slowest = 0;
        for (int round = 0; round < 4; ++round) {
            // None comes to rest, because they are pushed again and again.
            crew.Host().Do([&] {
                // The push changes direction each round, so the pieces go back and forth and stay
                // roughly in place.
                for (Rigidbody* body : bodies)
                    body->AddForce({round % 2 ? 5.0f : -5.0f, 2, 0}, ForceMode::VelocityChange);
            });
            auto start = std::chrono::steady_clock::now();
            for (int i = 0; i < 40; ++i) crew.Frame();
            std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
            // The slowest round counts here, against the fastest one before, so the result errs on
            // the high side.
            slowest = std::max(slowest, time.count() / 40);
        }
        added = slowest - before;
    }
    AimForAtMost(state, added, 1.5, "ms a frame");
}
// In a second iteration the pieces of the first would already be part of the frame time it starts
// from.
BENCHMARK(RollingPickups)->Name("what 100 rolling pickups add to a host's frame")->Iterations(1);

void JoinWithPickups(benchmark::State& state) {
    PlayerCrew crew(1);
    LayOut(crew, 1000);
    double seconds = 0;
    for (auto _ : state) {
        PlayingMember& late = crew.Join({.delay = 0.05});
        crew.RunUntil([&] { return late.InWorld(); }, 30);
        // The clock starts when the joiner is in the world, so the time to connect does not count.
        double inWorld = crew.Now();
        crew.RunUntil(
            [&] {
                // The ids run from 0 to 999, so the last one laid out stands for them all.
                return late.Do([] { return ResourcePickupManager::Instance()->GetPickup(999) != nullptr; });
            },
            30);
        seconds = crew.Now() - inWorld;
    }
    AimForAtMost(state, seconds, 0.1, "s");
}
BENCHMARK(JoinWithPickups)->Name("until a joiner in the world has 1,000 pickups")->Iterations(1);

void Dig(benchmark::State& state) {
    PlayerCrew crew(1);
    LayOut(crew, 1000);
    crew.Host().Do([&] {
        // The sphere hangs at a height of 40, far above pickups laid at 0.1, so none is concerned.
        // Just the search is measured, and as nothing starts to fall, each iteration finds the
        // same state.
        for (auto _ : state) ResourcePickupManager::Instance()->UnsupportPickupsNear({0, 40, 0}, 1);
    });
    AimForTime(state, 0.1);
}
BENCHMARK(Dig)->Name("asking 1,000 pickups whether a dig concerns them");
}
