#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Camera.h"
#include "engine/render/DrawList.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/RenderWorld.h"
#include "engine/testing/Bench.h"

// What a frame costs before the graphics device comes into it.
static void CollectRenderers(benchmark::State& state) {
    Peer peer({.name = "benchmark"});
    Peer::Scope scope(peer);
    std::vector<std::shared_ptr<Mesh>> meshes;
    std::vector<std::shared_ptr<Material>> materials;
    for (int i = 0; i < 40; ++i) {
        auto mesh = meshes.emplace_back(std::make_shared<Mesh>());
        mesh->positions = {{-0.5f, 0, -0.5f}, {0, 1, 0.5f}, {0.5f, 0, 0}};
        mesh->indices = {0, 1, 2};
        mesh->Changed();
        materials.push_back(std::make_shared<Material>());
    }
    std::vector<MeshRenderer*> renderers;
    for (int i = 0; i < 2000; ++i) {
        MeshRenderer& renderer = GameObject::Create("Thing").Add<MeshRenderer>();
        renderer.mesh = meshes[size_t(i) % 40];
        renderer.materials = {materials[size_t(i * 7) % 40]};
        renderer.transform.SetPosition({float(i % 50 - 25), 0, float(i / 50 - 5)});
        renderers.push_back(&renderer);
    }
    Camera& camera = GameObject::Create("Camera").Add<Camera>();

    float time = 0;
    for (auto _ : state) {
        time += 0.02f; // a tenth of them move
        for (size_t i = 0; i < renderers.size(); i += 10) {
            Vector3 at = renderers[i]->transform.Position();
            renderers[i]->transform.SetPosition({at.x, Sin(time), at.z});
        }
        View view = camera.GetView();
        RenderWorld::Current().Refresh();
        DrawList list(view);
        RenderWorld::Current().Collect(view, ~0u, ~0u, &camera, list);
        list.Sort();
        benchmark::DoNotOptimize(list.Batches().size());
    }
    AimForTime(state, 0.5);
}
BENCHMARK(CollectRenderers)
    ->Name("the picture of 2,000 renderers, culled and sorted")
    ->Unit(benchmark::kMillisecond);
