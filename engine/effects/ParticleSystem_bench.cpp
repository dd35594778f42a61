#include "engine/effects/ParticleSystem.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Camera.h"
#include "engine/render/DrawList.h"
#include "engine/render/RenderWorld.h"
#include "engine/testing/Bench.h"

// Their flight, and everything a picture needs of them before the graphics device comes into it.
static void FlyingParticles(benchmark::State& state) {
    Peer peer({.name = "benchmark"});
    Peer::Scope scope(peer);
    auto& system = GameObject::Create("Effect").Add<ParticleSystem>();
    system.lifetime = {1e6f, 1e6f};
    system.maxParticles = 8000;
    system.gravity = 0.1f;
    system.drag = 0.2f;
    system.spin = {-90, 90};
    system.colorOverLife.alphas = {{0, 1}, {1, 0}};
    system.Emit(8000);
    View view = GameObject::Create("Camera").Add<Camera>().GetView();
    Swarm& swarm = *RenderWorld::Current().swarms[0];
    for (auto _ : state) {
        peer.Frame(0.02);
        swarm.refresh();
        DrawList list(view);
        list.Add(swarm);
        list.Sort();
        benchmark::DoNotOptimize(list.Batches().data());
    }
    AimForTime(state, 0.5);
}
BENCHMARK(FlyingParticles)->Name("a frame with 8,000 particles");
