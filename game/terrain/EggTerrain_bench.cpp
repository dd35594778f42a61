/*
 * Measures what the terrain costs: generating and meshing the whole egg, a dig during play,
 * meshing the chunks of a dig, and packing a save. Two benchmarks work on the bare field of a
 * ShippedEgg, the other two on a loaded Facility scene whose frames they run themselves. Fixed
 * seeds give each run the same digs.
 */
#include "engine/jobs/Workers.h"
#include "engine/math/Random.h"
#include "engine/objects/Scene.h"
#include "engine/testing/Bench.h"
#include "game/session/WorldSeed.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/TerrainKernels.h"
#include "game/terrain/TerrainMesher.h"
#include "game/terrain/testing/ShippedEgg.h"

#include <chrono>
#include <thread>

static void GenerateAndMesh(benchmark::State& state) {
    ShippedEgg egg;
    for (auto _ : state) {
        egg.field.Generate(egg.shape, &egg.registry);
        ParallelFor(egg.field.ChunkCount(), [&](int chunk) {
            benchmark::DoNotOptimize(MakeChunkSurface(egg.field, egg.field.density, chunk, {}));
        });
    }
    AimForTime(state, 15);
}
// The work is spread over several threads, so the main thread's processor time alone would show
// too little.
BENCHMARK(GenerateAndMesh)->Name("generate and mesh the whole egg")->UseRealTime();

namespace {
// The facility, with everything in it ready
struct Hall {
    Peer peer{{.realTime = true}};
    Peer::Scope scope{peer};
    EggTerrain* terrain;
    Random random{1};

    Hall() {
        // The seed has to be set before the scene loads, because the egg is generated from it.
        WorldSeed::Set(1, false);
        Scenes::Load("Facility");
        terrain = GameObject::Find<EggTerrain>();
        // Runs at least 200 frames, 4 seconds of game time, so that the rest of the scene settles
        // too, and longer if the terrain needs it.
        for (int i = 0; i < 200 || !terrain->IsInitialized(); ++i) peer.Frame(0.02);
    }
    void Dig(float radius) {
        Vector3 place = random.OnSphere() * Vector3{4.2f, 6, 4.2f} * random.Float(0.6f, 1);
        terrain->ApplyTerraform(place, 1, radius);
    }
};
}

// What the main thread spends, on top of its usual frames, until the new meshes and colliders are there. The workers
// have 5 ms between two frames.
static void DigAndRemesh(benchmark::State& state) {
    Hall hall;
    auto frame = [&] {
        // The pause is outside of Measure, so it gives the workers time without counting as spent.
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
        return Measure([&] { hall.peer.Frame(0.02); });
    };
    double idle = 0;
    // The average of 100 frames without digging, which is then taken off each frame after a dig.
    for (int i = 0; i < 100; ++i) idle += frame() / 100;
    for (auto _ : state) {
        double spent = Measure([&] { hall.Dig(0.3f); });
        do spent += frame() - idle;
        while (hall.terrain->MeshesSettling());
        // If the frames happen to be faster than the average, the sum can fall below 0, which is
        // no valid time.
        state.SetIterationTime(std::max(spent, 0.0));
    }
    AimForTime(state, 2);
}
BENCHMARK(DigAndRemesh)->Name("a dig with its meshes and colliders")->UseManualTime()->Iterations(200);

// The chunks that a shovel's dig changes, one after the other. Like a player, it continues where it has dug before.
static void MeshDig(benchmark::State& state) {
    ShippedEgg egg;
    TerrainField& field = egg.field;
    Random random(1);
    std::vector<uint8_t> changed(size_t(field.ChunkCount()));
    Vector3 place;
    for (int i = 0; auto _ : state) {
        // The brush and the choice of the place are left out of the time, so that only the meshing
        // counts.
        state.PauseTiming();
        // After 20 digs it starts at a new place on the surface. In between, the place moves by
        // 0.15 in a random direction and by 0.05 towards the centre.
        if (i++ % 20 == 0) place = random.OnSphere() * Vector3{4.5f, 6.5f, 4.5f};
        std::fill(changed.begin(), changed.end(), 0);
        ApplyBrush(field, {.point = place, .radius = 0.3f, .carveGradient = field.slope}, changed);
        place += random.OnSphere() * 0.15f - place.Normalized() * 0.05f;
        state.ResumeTiming();
        for (size_t chunk = 0; chunk < changed.size(); ++chunk)
            if (changed[chunk]) benchmark::DoNotOptimize(MakeChunkSurface(field, field.density, int(chunk), {}));
    }
    AimForTime(state, 0.4);
}
BENCHMARK(MeshDig)->Name("meshing a dig")->Iterations(2000);

static void BakeAndPack(benchmark::State& state) {
    Hall hall;
    for (int i = 0; i < 1500; ++i) hall.Dig(0.45f);
    size_t size = 0;
    // CaptureSnapshot does all its work before it returns, so each round covers both baking and
    // packing. The size is that of the packed text.
    for (auto _ : state) size = hall.terrain->CaptureSnapshot().deltas.size();
    state.counters["KB"] = double(size) / 1024;
    AimForTime(state, 20);
}
BENCHMARK(BakeAndPack)->Name("bake and pack a well-dug egg")->UseRealTime();
