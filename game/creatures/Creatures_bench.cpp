#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/testing/Bench.h"
#include "game/creatures/eyes/Eyeball.h"
#include "game/creatures/tentacles/Tentacle.h"
#include "game/player/testing/PlayerCrew.h"

namespace {
// What eight arms, twelve eyes and twenty beetles, all out, add to the frame time of a peer watching them
void Swarm(benchmark::State& state) {
    PlayerCrew crew{1};
    PlayingMember& host = crew.Host();
    crew.BeginShift();
    host.Stand({0, 0, -12}, {0, 5, 0});
    crew.Run(3);
    auto frame = [&] { return UsualTime(200, [&] { crew.Frame(); }); };
    for (auto _ : state) {
        double before = frame();
        host.Do([] {
            auto place = [](int i, int count) {
                return Quaternion::Euler(0, 360.0f * float(i) / float(count), 0).Forward();
            };
            for (int i = 0; i < 8; ++i) {
                const GameObject& arm = *Assets::LoadTemplate("Prefabs/Creatures/Tentacle");
                Vector3 way = place(i, 8);
                Instantiate(arm, Vector3(0, 5, 0) + way * 4, arm.Get<Tentacle>()->GetSpawnRotation(way, 0))
                    .Get<Tentacle>()
                    ->Emerge();
            }
            for (int i = 0; i < 12; ++i) {
                const GameObject& eye = *Assets::LoadTemplate("Prefabs/Creatures/Eyeball");
                Vector3 way = place(i, 12);
                auto* made = Instantiate(eye, Vector3(0, 7, 0) + way * 5, {}).Get<Eyeball>();
                made->Configure(way, 1, nullptr);
                made->Emerge(0);
            }
            for (int i = 0; i < 20; ++i)
                NetworkServer::Spawn(Instantiate(*Assets::LoadTemplate("Prefabs/Creatures/Beetle"),
                                                 place(i, 20) * 8 - Vector3(0, 1.5f, 0), {}));
        });
        crew.Run(3);
        AimForAtMost(state, frame() - before, 1.5, "ms more a frame");
    }
}
BENCHMARK(Swarm)->Name("eight arms, twelve eyes and twenty beetles at work")->Iterations(1);
}
