/*
 * Times what scaffolds cost: working out stability, placing a piece, aiming with one, and a
 * collapse. Each benchmark starts with a Scaffold, a crew of one whose host is given its pieces by
 * BuildPieces before the timed loop begins. Work on the manager happens within the host's Do,
 * where Instance() finds the one that belongs to it.
 */
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Physics.h"
#include "engine/testing/Bench.h"
#include "game/scaffold/PlacementGhost.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/scaffold/ScaffoldSync.h"
#include "game/scaffold/StabilityCalculator.h"
#include "game/session/testing/SessionCrew.h"

namespace {

// Storeys of beams, braces and floors on a grid of poles, with every bolt tight.
void BuildPieces(size_t count) {
    using enum PieceType;
    ScaffoldManager& scaffold = *ScaffoldManager::Instance();
    const ScaffoldGrid& grid = scaffold.Grid();
    auto build = [&](PieceType type, Vector3Int cell, uint8_t rotation = 0) {
        // Once count is reached the rest of the storey is skipped, so the last one may be
        // unfinished. The grid is a reference and shows each new piece at once.
        if (grid.pieces.Size() >= count || !grid.ValidatePlacement(type, cell, rotation)) return;
        int id = scaffold.ApplyPlace(type, cell, rotation);
        for (int i = 0; i < grid.GetDefinition(type)->BoltedSlotCount(); ++i)
            scaffold.ApplyPlaceBolt(id, i, 1, false);
    };
    constexpr int side = 7, corner = 6;
    for (int y = 0; grid.pieces.Size() < count; y += 2) {
        for (int x = 0; x < side; ++x)
            for (int z = 0; z < side; ++z) build(Pole, {corner + x, y, corner + z});
        for (int x = 0; x < side * 2; x += 2)
            for (int z = 0; z < side * 2; z += 2) {
                // Beams and floors count two cells for each cell of the poles. The pole at 6 is at
                // 13 here and its neighbour at 15, so what lies between them is at 14.
                int left = corner * 2 + 1 + x, back = corner * 2 + 1 + z;
                build(CrossBeamH, {left, y + 2, back + 1}, 0);
                build(CrossBeamH, {left + 1, y + 2, back}, 1);
                build(CrossBeamDiag, {left, y + 1, back + 1}, 0);
                build(FullFloor, {left + 1, y + 2, back + 1});
            }
    }
}

struct Scaffold {
    SessionCrew crew{1};
    explicit Scaffold(size_t pieces) {
        crew.Host().Do([&] { BuildPieces(pieces); });
        // Work that the building leaves for the next frames is done here, so that it is not timed.
        crew.Run(0.2);
    }
};

void Stability(benchmark::State& state) {
    Scaffold scaffold(1000);
    // This is a copy, so recalculating it leaves the manager's grid alone and needs no Do.
    ScaffoldGrid grid = scaffold.crew.Host().Do([] { return ScaffoldManager::Instance()->Grid(); });
    for (auto _ : state) StabilityCalculator::RecalculateAll(grid);
    AimForTime(state, 2);
}
BENCHMARK(Stability)->Name("stability of 1,000 scaffold pieces")->Unit(benchmark::kMillisecond);

void Placing(benchmark::State& state) {
    Scaffold scaffold(1000);
    scaffold.crew.Host().Do([&] {
        auto& sync = *GameObject::Find<ScaffoldSync>();
        int x = 0;
        for (auto _ : state) {
            // Each turn gets a new cell: 7 gives {1, 0, 1}. The 30 iterations fill columns 0 to 5
            // and rows 0 to 4, clear of the built poles, which start at 6.
            sync.ServerPlace(PieceType::Pole, {x % 6, 0, x / 6}, 0);
            ++x;
        }
    });
    AimForTime(state, 3);
}
BENCHMARK(Placing)->Name("placing a piece among 1,000")->Unit(benchmark::kMillisecond)->Iterations(30);

// A player with a beam in hand looks around in front of a large scaffold.
void Aiming(benchmark::State& state) {
    Scaffold scaffold(1000);
    scaffold.crew.Host().Do([&] {
        const ScaffoldGrid& grid = ScaffoldManager::Instance()->Grid();
        auto& ghost = PlacementGhost::Create({});
        // The eye is one row in front of the first poles, and the directions below all lead
        // towards rising z, into the scaffold. The fixed seed repeats the same views in each run.
        Vector3 eye = grid.CellToWorld({6, 2, 5}) + Vector3{1.5f, 1.6f, 0};
        Random random(1);
        for (auto _ : state)
            ghost.UpdatePreview({.origin = eye,
                                 .direction = {random.Float(-0.7f, 0.7f), random.Float(-0.6f, 0.8f), 1},
                                 .range = 10,
                                 .layers = Physics::UsualLayers,
                                 .overlapLayers = 1},
                                PieceType::CrossBeamH, grid);
    });
    AimForTime(state, 1);
}
BENCHMARK(Aiming)->Name("aiming with a piece at 1,000 of them")->Unit(benchmark::kMillisecond);

// It happens the same way each time, so the fastest run shows what each frame costs.
void Collapse(benchmark::State& state) {
    Scaffold scaffold(300);
    SessionMember& host = scaffold.crew.Host();
    ScaffoldSaveData whole = host.Do([] { return ScaffoldManager::Instance()->GetSaveData(); });
    // Entry i keeps the fastest of five rounds for frame i, in milliseconds, and the slowest entry
    // is the result. The huge start value gives way to the first measurement.
    std::vector<double> frames(300, 1e9);
    for (auto _ : state)
        for (int round = 0; round < 5; ++round) {
            host.Do([&] { ScaffoldManager::Instance()->LoadFromSnapshot(whole); });
            scaffold.crew.Run(0.5);
            host.Do([] {
                auto& sync = *GameObject::Find<ScaffoldSync>();
                // Ids 0 to 48 are the 7 by 7 poles on the ground, because BuildPieces places them
                // first. With another building order this would loosen other pieces.
                for (int pole = 0; pole < 49; ++pole) sync.ServerLoosenBolt(pole, 0, 1);
            });
            for (double& frame : frames)
                frame = std::min(frame, 1000 * Measure([&] { scaffold.crew.Frame(); }));
        }
    AimForAtMost(state, std::ranges::max(frames), 8, "ms in the slowest frame");
}
BENCHMARK(Collapse)->Name("300 pieces of scaffolding come down")->Iterations(1);
}
