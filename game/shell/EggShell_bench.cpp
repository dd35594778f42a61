/*
 * Measures what the shell costs to set up, to hit, to replay from a log and to draw once split.
 * The first three benchmarks run in a ShellHall and report only times taken with Measure(), so
 * building the hall and resetting the shell stay out of the result. The last loads a scene of its
 * own and compares the work per frame before and after the splits. Each ends by holding its result
 * against a target.
 */
#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "engine/render/Picture.h"
#include "engine/render/Texture.h"
#include "engine/testing/Bench.h"
#include "game/shell/testing/ShellHall.h"

#include <chrono>
#include <thread>

static void FirstShell(benchmark::State& state) {
    for (auto _ : state) {
        ShellHall hall(true);
        state.SetIterationTime(Measure([&] { hall.Settle(); }));
    }
    AimForTime(state, 25);
}
BENCHMARK(FirstShell)->Name("the first shell")->UseManualTime();

// What the main thread spends, beyond its usual frames, until the new meshes and colliders are ready. The workers have
// 5 ms between two frames.
static void HitAndRemesh(benchmark::State& state) {
    ShellHall hall(true);
    hall.Settle();
    auto frame = [&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
        return Measure([&] { hall.peer.Frame(0.02); });
    };
    for (auto _ : state) {
        double idle = 0;
        for (int i = 0; i < 5; ++i) idle += frame() / 5;
        double spent = Measure([&] { hall.Hit(); });
        // Only the excess over an idle frame counts, and at least one frame is run after the hit.
        // With idle at 1, a hit of 0.3 and frames of 1.4 and 1.2, spent ends at 0.3 + 0.4 + 0.2 =
        // 0.9.
        do spent += frame() - idle;
        while (hall.shell->MeshesSettling());
        // Idle is a mean, so quick frames can bring the sum below zero.
        state.SetIterationTime(std::max(spent, 0.0));
    }
    AimForTime(state, 4);
}
BENCHMARK(HitAndRemesh)
    ->Name("a hit on the shell with its meshes and colliders")
    ->UseManualTime()
    ->Iterations(200);

static void ReplayLog(benchmark::State& state) {
    ShellHall hall(true);
    hall.Settle();
    while (hall.shell->OperationCount() < 2000) hall.Hit();
    // The log is a vector of its own, so it survives the resets below and serves every iteration.
    std::vector<ShellOp> log = hall.shell->GetSaveData().operations;
    for (auto _ : state) {
        hall.shell->ResetToInitialState();
        hall.peer.Frame(0.02);
        state.SetIterationTime(Measure([&] {
            hall.Wait(hall.shell->ReplayOperationsAsync(log, EggShellManager::LoadingScreenReplayBudgetMs));
            hall.Settle();
        }));
    }
    AimForTime(state, 1000);
}
BENCHMARK(ReplayLog)->Name("replay of 2,000 operations on the shell")->UseManualTime()->Iterations(2);

// How much longer a frame takes to draw once 300 hits have split the shell all over.
static void DrawSplitShell(benchmark::State& state) {
    Peer peer({});
    Peer::Scope scope(peer);
    Scenes::Load("Facility");
    auto& shell = *GameObject::Find<EggShellManager>();
    auto settle = [&] {
        for (int i = 0; i < 300 || !shell.IsInitialized() || shell.MeshesSettling(); ++i) peer.Frame(0.02);
    };
    settle();

    Graphics::Open();
    const Viewpoint& view = *FindViewpoint("egg");
    auto& camera = GameObject::Create("Eye").Add<Camera>();
    camera.SetEnabled(false);
    camera.fieldOfView = view.fieldOfView;
    camera.transform.SetPose(view.transform.Position(), view.transform.Rotation());
    RenderTexture texture(1280, 720);
    auto draw = [&] {
        constexpr int Simplifying = 300; // frames, since simplifying distant parts takes some seconds
        double best = 1e9;
        for (int i = 0; i < Simplifying + 30; ++i) {
            double start = WorkDone();
            peer.Frame(0.02);
            // The picture is read back before WorkDone() is sampled again, so the cost of reading
            // counts as part of the frame.
            camera.Render(texture), texture.Read();
            if (i >= Simplifying) best = std::min(best, WorkDone() - start);
        }
        return best;
    };
    Random random(1);
    double added = 0;
    for (auto _ : state) {
        double whole = draw();
        for (int i = 0; i < 300; ++i) {
            std::vector<int> ids;
            // The ids are collected anew for each request, since a split changes which chunks are
            // active.
            shell.CollectActiveChunkIds(ids);
            shell.NetworkRequestSplit(ids[size_t(random.Int(0, int(ids.size())))], 0);
        }
        settle();
        added = draw() - whole;
    }
    AimForAtMost(state, added, 20, "ms of work");
}
// One iteration only: the splits are never undone, so a second would take an already split shell
// for the whole one.
BENCHMARK(DrawSplitShell)->Name("what a well-split shell adds to a picture")->Iterations(1);
