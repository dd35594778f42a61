#include "engine/math/Random.h"
#include "engine/net/NetworkTemplates.h"
#include "engine/objects/Assets.h"
#include "engine/testing/Bench.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/save/testing/KeptWorld.h"
#include "game/shell/EggShellManager.h"
#include "game/terrain/EggTerrainSync.h"

#include <algorithm>
#include <chrono>
#include <thread>
#include <vector>

namespace {

// 5,000 operations on the shell, 1,500 digs in the flesh and 1,000 pickups.
void WorkForWeeks(SessionCrew& crew) {
    SessionMember& host = crew.Host();
    Random random(5);
    auto operations = [&] {
        return host.Do([] { return GameObject::Find<EggShellManager>()->OperationCount(); });
    };
    // Hits split large pieces and loosen small ones, which are then peeled. A pickaxe loosens pieces ten times as
    // large, so the whole egg would be peeled too early.
    constexpr float LooseArea = 0.1f;
    while (operations() < 5000) {
        host.Do([&] {
            auto& shell = *GameObject::Find<EggShellManager>();
            std::vector<int> ids;
            shell.CollectActiveChunkIds(ids);
            for (int i = 0; i < 200; ++i)
                shell.NetworkRequestSplit(ids.at(size_t(random.Int(0, int(ids.size())))), LooseArea);
            shell.CollectPeelableChunkIds(ids);
            for (int id : ids) Destroy(shell.PeelChunk(id).object);
        });
        crew.Frame();
    }
    for (int i = 0; i < 150; ++i) {
        host.Do([&] {
            auto& flesh = *GameObject::Find<EggTerrainSync>();
            for (int k = 0; k < 10; ++k)
                flesh.RequestTerraform(
                    flesh.transform.ToWorldPoint(random.OnSphere() * random.Float(3.5f, 5)), 1, 0.4f, 0xFF);
        });
        crew.Frame();
    }
    host.Do([&] {
        ResourcePickupSaveData data;
        const GameObject* crystal = Assets::LoadTemplate("Prefabs/Pickups/Crystal");
        for (int i = 0; i < 1000; ++i)
            data.pickups.push_back({.id = i,
                                    .type = ResourceType::EggChalaziteCrystal,
                                    .sourceId = int(NetworkTemplates::IdOf(*crystal)),
                                    .position = {random.Float(-17, 17), 0.1f, random.Float(14, 17)}});
        ResourcePickupManager::Instance()->LoadSaveData(data);
    });
    crew.Run(2);
}

// Seconds until the host can play.
double Begin() {
    return Measure([] {
        SessionCrew crew(1);
        crew.AwaitWorlds();
    });
}

void SaveAndLoad(benchmark::State& state, bool load) {
    KeptFiles files;
    double held = 0, loading = 0;
    for (auto _ : state) {
        if (load) {
            Begin(); // the first one reads the game's files too
            loading = -Begin();
        }
        {
            SessionCrew crew(1);
            crew.AwaitWorlds();
            WorkForWeeks(crew);
            // On a virtual clock, a frame would wait for the workers, which doesn't happen in the real game.
            auto frameAfterPause = [&] {
                std::this_thread::sleep_for(std::chrono::seconds(2));
                return OwnWork([&] { crew.Frame(); });
            };
            std::vector<double> nights(load ? 1 : 5); // the first one takes longer
            for (double& slowest : nights) {
                double usual = frameAfterPause();
                slowest = OwnWork([&] { crew.Host().Do([] { SaveManager::Instance()->SaveCheckpoint(); }); });
                while (crew.Host().Do([] { return SaveManager::Instance()->IsSaving(); }))
                    slowest = std::max(slowest, frameAfterPause() - usual);
            }
            std::sort(nights.begin(), nights.end());
            held = nights[nights.size() / 2];
        }
        if (load) loading += Begin();
    }
    if (load)
        AimForAtMost(state, loading, 3, "s");
    else
        AimForAtMost(state, held, 8, "ms in the slowest frame");
}
BENCHMARK_CAPTURE(SaveAndLoad, saving, false)->Name("saving a world of weeks")->Iterations(1);
BENCHMARK_CAPTURE(SaveAndLoad, loading, true)->Name("loading a world of weeks")->Iterations(1);
}
