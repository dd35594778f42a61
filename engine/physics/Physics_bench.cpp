/*
 * Times three loads on the physics world: stepping moving bodies, overlapping boxes and casting
 * into a heap. Each benchmark builds its world before the timed loop, so setup costs nothing in
 * the result, and passes query results to DoNotOptimize so that the compiler can't drop the calls.
 */
#include "engine/physics/Testing.h"
#include "engine/testing/Bench.h"

namespace {

// 100 things that never come to rest: every second they are thrown up again.
void StepBodies(benchmark::State& state) {
    SmallWorld world;
    world.Box({0, -0.5f, 0}, {200, 1, 200});
    auto thing = [&](int i, Vector3 place) -> Rigidbody& {
        Collider& collider = i % 3 == 0   ? static_cast<Collider&>(world.Ball(place, 0.15f))
                             : i % 3 == 1 ? static_cast<Collider&>(world.Box(place, {0.3f, 0.2f, 0.4f}))
                                          : world.MeshAt(place, Cube(), true);
        return SmallWorld::Free(collider);
    };
    // The division i / 20 is in integers and makes rows of 20. The five seconds after this let the
    // things fall onto the ground and settle before anything is timed.
    for (int i = 0; i < 300; ++i) thing(i, {float(i % 20) * 1.5f, 0.6f, float(i / 20) * 1.5f});
    world.Run(5);
    std::vector<Rigidbody*> moving;
    for (int i = 0; i < 100; ++i)
        moving.push_back(
            &thing(i, {-30 + float(i % 10) * 0.6f, 1 + float(i / 50), float(i / 10 % 5) * 0.6f}));
    int step = 0;
    for (auto _ : state) {
        // 50 steps of 0.02 make the second. As step is already raised inside the loop, the first
        // throw uses 1 and changes each velocity by (-2, 4, -1).
        if (step++ % 50 == 0)
            for (Rigidbody* body : moving)
                body->AddForce({float(step % 7) - 3, 4, float(step % 5) - 2}, ForceMode::VelocityChange);
        world.Run(0.02);
    }
    AimForTime(state, 2);
}
BENCHMARK(StepBodies)->Name("a physics step with 300 resting and 100 moving bodies");

void OverlapBoxes(benchmark::State& state) {
    SmallWorld world;
    for (int i = 0; i < 2000; ++i)
        world.Box({float(i % 50), float(i / 50 % 5), float(i / 250)}, {0.8f, 0.9f, 0.7f},
                  Quaternion::Euler(0, float(i), 0));
    std::array<Collider*, 16> found;
    // Queries with i % 9 == 8 lie at z = 8, past the last boxes at z = 7, and find nothing.
    for (auto _ : state)
        for (int i = 0; i < 4000; ++i)
            benchmark::DoNotOptimize(
                Physics::OverlapBox({float(i % 49) + 0.3f, float(i / 49 % 5), float(i % 9)},
                                    {0.2f, 0.3f, 0.2f}, Quaternion::Euler(0, 30, 0), found));
    AimForTime(state, 8);
}
BENCHMARK(OverlapBoxes)->Name("4,000 box overlaps among static boxes");

// As tools and hands aim through a heap of loose pieces.
void Casts(benchmark::State& state) {
    SmallWorld world;
    for (int i = 0; i < 2000; ++i)
        world.Ball({float(i % 20) * 0.1f, float(i / 20 % 10) * 0.1f, float(i / 200) * 0.1f}, 0.06f);
    RaycastHit hit;
    for (auto _ : state)
        for (int i = 0; i < 1000; ++i) {
            // Starts at z = -1, clear of the heap, whose balls begin at -0.06.
            Vector3 from{float(i % 20) * 0.1f, float(i / 20) * 0.02f, -1}, way{0, 0.01f, 1};
            benchmark::DoNotOptimize(Physics::Raycast(from, way, hit, 3));
            benchmark::DoNotOptimize(Physics::SphereCast(from, 0.05f, way, hit, 3));
        }
    AimForTime(state, 8);
}
BENCHMARK(Casts)->Name("1,000 rays and spheres into a heap");
}
