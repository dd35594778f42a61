#include "engine/objects/Time.h"
#include "engine/physics/character/Characters.h"
#include "engine/physics/character/Walker.h"
#include "engine/testing/Bench.h"

COMPONENT_CLASS(Walker) { type.Requires<CharacterMotor>(); }

namespace {

// Rolling ground made of small triangles, as digging leaves it, and walls to run along.
void MoveCharacter(benchmark::State& state) {
    SmallWorld world;
    auto ground = std::make_shared<Mesh>();
    constexpr uint32_t size = 300;
    for (uint32_t z = 0; z <= size; ++z)
        for (uint32_t x = 0; x <= size; ++x)
            ground->positions.emplace_back(
                float(x) * 0.1f, Sin(float(x) * 0.15f) * 0.3f + Cos(float(z) * 0.2f) * 0.2f, float(z) * 0.1f);
    for (uint32_t z = 0; z < size; ++z)
        for (uint32_t x = 0; x < size; ++x) {
            uint32_t a = z * (size + 1) + x, b = a + size + 1;
            for (uint32_t corner : {a, b, b + 1, a, b + 1, a + 1}) ground->indices.push_back(corner);
        }
    ground->Changed();
    world.MeshAt({}, ground);
    for (int i = 0; i < 30; ++i) world.Box({float(i % 6) * 5, 1, float(i / 6) * 6 + 3}, {0.5f, 4, 2});
    constexpr int count = 20;
    std::vector<Walker*> walkers;
    for (int i = 0; i < count; ++i) walkers.push_back(&Walker::Create({float(i) + 5, 1, 10}));
    int step = 0;
    for (auto _ : state) {
        if (step++ % 100 == 0)
            for (int i = 0; i < count; ++i)
                walkers[size_t(i)]->wanted = {(step / 100 + i) % 2 ? 3.0f : -3.0f, 0,
                                              (step / 200) % 2 ? 2.0f : -2.0f};
        Characters::Current().Step();
    }
    AimForTime(state, 0.05 * count);
}
BENCHMARK(MoveCharacter)->Name("a motor step of 20 characters on fine ground");
}
