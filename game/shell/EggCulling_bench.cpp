#include "game/shell/EggCulling.h"

#include "engine/math/Random.h"
#include "engine/objects/Scene.h"
#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "engine/render/Picture.h"
#include "engine/render/Screen.h"
#include "engine/render/Texture.h"
#include "engine/testing/Bench.h"
#include "game/shell/EggShellManager.h"
#include "game/terrain/EggTerrain.h"

namespace {

// The least work of many frames with their pictures, in milliseconds: with culling or without, in the hall or in a
// cave. There are holes in the shell, and caves behind them.
double FrameAndPicture(bool culls, bool inCave) {
    Peer peer({});
    Peer::Scope scope(peer);
    Scenes::Load("Facility");
    auto& terrain = *GameObject::Find<EggTerrain>();
    auto& shell = *GameObject::Find<EggShellManager>();
    GameObject::Find<EggCulling>()->gameObject.SetActive(culls);
    auto settle = [&] {
        for (int i = 0; i < 100 || !terrain.IsInitialized() || !shell.IsInitialized() ||
                        terrain.MeshesSettling() || shell.MeshesSettling();
             ++i)
            peer.Frame(0.02);
    };
    settle();
    Random random(1);
    constexpr Vector3 Cave{3.2f, 0, 0};
    terrain.ApplyTerraform(Cave, 1, 1.5f);
    for (int i = 0; i < 60; ++i)
        terrain.ApplyTerraform(random.OnSphere() * Vector3{4.2f, 6, 4.2f} * random.Float(0.6f, 1), 1, 0.6f);
    std::vector<int> ids;
    shell.CollectActiveChunkIds(ids);
    for (int i = 0; i < 5; ++i) shell.NetworkRequestSplit(ids[size_t(random.Int(0, int(ids.size())))], 100);
    shell.CollectPeelableChunkIds(ids);
    for (int id : ids)
        if (GameObject* piece = shell.PeelChunk(id).object) Destroy(*piece);
    settle();

    Graphics::Open();
    auto& eye = GameObject::Create("Eye").Add<Camera>();
    eye.gameObject.tag = "MainCamera";
    const Viewpoint& view = *FindViewpoint("egg");
    eye.fieldOfView = view.fieldOfView;
    eye.transform.SetPose(view.transform.Position(), view.transform.Rotation());
    if (inCave) eye.transform.SetPosition(terrain.transform.ToWorldPoint(Cave));
    double best = 1e9;
    for (int i = 0; i < 60; ++i) {
        double start = WorkDone();
        peer.Frame(0.02);
        Screen::Picture()->Read();
        best = std::min(best, WorkDone() - start);
    }
    Graphics::Close();
    return best;
}

void Hall(benchmark::State& state) {
    double saved = 0;
    for (auto _ : state) saved = FrameAndPicture(false, false) - FrameAndPicture(true, false);
    AimForAtLeast(state, saved, 0, "ms of work");
}
BENCHMARK(Hall)->Name("what leaving out unseen flesh saves in the hall")->Iterations(1);

void Cave(benchmark::State& state) {
    double cost = 0;
    for (auto _ : state) cost = FrameAndPicture(true, true) - FrameAndPicture(false, true);
    AimForAtMost(state, cost, 0.5, "ms of work");
}
BENCHMARK(Cave)->Name("what it costs in a cave")->Iterations(1);
}
