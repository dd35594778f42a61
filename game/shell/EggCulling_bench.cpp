#include "game/shell/EggCulling.h"

#include "engine/math/Random.h"
#include "engine/objects/Scene.h"
#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "engine/render/Picture.h"
#include "engine/render/Quality.h"
#include "engine/render/Screen.h"
#include "engine/render/Texture.h"
#include "engine/testing/Bench.h"
#include "game/shell/EggShellManager.h"
#include "game/terrain/EggTerrain.h"

#include <algorithm>
#include <vector>

namespace {

// An egg with holes in the shell, and caves behind them.
class MinedEgg {
public:
    explicit MinedEgg(bool culls, bool inCave) {
        Peer::Scope scope(_peer);
        Scenes::Load("Facility");
        auto& terrain = *GameObject::Find<EggTerrain>();
        auto& shell = *GameObject::Find<EggShellManager>();
        GameObject::Find<EggCulling>()->gameObject.SetActive(culls);
        auto settle = [&] {
            for (int i = 0; i < 100 || !terrain.IsInitialized() || !shell.IsInitialized() ||
                            terrain.MeshesSettling() || shell.MeshesSettling();
                 ++i)
                _peer.Frame(0.02);
        };
        settle();
        Random random(1);
        constexpr Vector3 Cave{3.2f, 0, 0};
        terrain.ApplyTerraform(Cave, 1, 1.5f);
        for (int i = 0; i < 60; ++i)
            terrain.ApplyTerraform(random.OnSphere() * Vector3{4.2f, 6, 4.2f} * random.Float(0.6f, 1), 1,
                                   0.6f);
        std::vector<int> ids;
        shell.CollectActiveChunkIds(ids);
        for (int i = 0; i < 5; ++i)
            shell.NetworkRequestSplit(ids[size_t(random.Int(0, int(ids.size())))], 100);
        _peer.Frame(0.02); // now they are loose
        shell.CollectPeelableChunkIds(ids);
        for (int id : ids)
            if (GameObject* piece = shell.PeelChunk(id).object) Destroy(*piece);
        settle();

        Graphics::Open();
        Quality::Current().sharpness = 0.45f; // as small machines end up drawing
        auto& eye = GameObject::Create("Eye").Add<Camera>();
        eye.gameObject.tag = "MainCamera";
        const Viewpoint& view = *FindViewpoint("egg");
        eye.fieldOfView = view.fieldOfView;
        eye.transform.SetPose(view.transform.Position(), view.transform.Rotation());
        if (inCave) eye.transform.SetPosition(terrain.transform.ToWorldPoint(Cave));
    }
    ~MinedEgg() {
        Peer::Scope scope(_peer);
        Graphics::Close();
    }

    double FrameAndPicture() { // in milliseconds of work
        Peer::Scope scope(_peer);
        double start = WorkDone();
        _peer.Frame(0.02);
        Screen::Picture()->Read();
        return WorkDone() - start;
    }

private:
    Peer _peer{{}};
};

// Both draw in turn, so that anything else the machine is doing slows them down equally.
double WorkSaved(bool inCave) {
    MinedEgg whole(false, inCave), culled(true, inCave);
    std::vector<double> saved(60);
    for (int i = 0; i < 20; ++i) whole.FrameAndPicture(), culled.FrameAndPicture();
    for (double& difference : saved) difference = whole.FrameAndPicture() - culled.FrameAndPicture();
    auto middle = saved.begin() + long(saved.size() / 2);
    std::nth_element(saved.begin(), middle, saved.end());
    return *middle;
}

void Hall(benchmark::State& state) {
    double saved = 0;
    for (auto _ : state) saved = WorkSaved(false);
    AimForAtLeast(state, saved, 0, "ms of work");
}
BENCHMARK(Hall)->Name("what leaving out unseen flesh saves in the hall")->Iterations(1);

void Cave(benchmark::State& state) {
    double cost = 0;
    for (auto _ : state) cost = -WorkSaved(true);
    AimForAtMost(state, cost, 0.5, "ms of work");
}
BENCHMARK(Cave)->Name("what it costs in a cave")->Iterations(1);
}
