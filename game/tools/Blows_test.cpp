// How many blows a host accepts from one guest: as many as tools can strike, and not many more.
#include "engine/math/Random.h"
#include "game/settings/DebugConsole.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/tools/PowerTool.h"
#include "game/tools/testing/AtTheEgg.h"

#include <doctest/doctest.h>

static int Digs(PlayingMember& host) {
    return host.Do([] { return GameObject::Find<EggTerrain>()->DensityVersion(); });
}

TEST_CASE("no blow of a power tool is lost over a bad connection, even after a long silence") {
    AtTheEgg<PowerTool> at("Chainsaw", 0.6f);
    OpenTheEgg(at.crew, at.host);
    at.crew.Run(1);
    int digs = Digs(at.host), durability = at.Tool(at.host).Durability();
    at.worker.transport.Line() = {.delay = 0.1, .loss = 0.1};
    at.worker.HoldButton();
    for (auto [loss, seconds] : {std::pair(0.1, 1), {1.0, 20}, {0.1, 5}}) {
        at.worker.transport.Line().loss = loss;
        at.crew.Run(seconds);
    }
    at.worker.HoldButton("leftButton", false);
    at.crew.Run(2);
    int blows = durability - at.Tool(at.host).Durability();
    CHECK(blows > 40);
    CHECK(Digs(at.host) - digs == blows);
}

TEST_CASE("a guest who asks for hundreds of digs and hits gets few of them, and the egg stays in sync") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    crew.AwaitWorlds();
    host.Do([] { DebugConsole::CheatsUnlocked() = true; }); // so that nobody has to go there
    int blows = 0;
    host.Do([&] {
        EggTerrain::Dug().AddStatic(&crew, [&](Vector3, float) { ++blows; });
        EggShellSync::ServerShellMined().AddStatic(&crew, [&](Vector3) { ++blows; });
    });
    Random random(1);
    auto ask = [&](int times) {
        guest.Do([&] {
            auto& shell = *GameObject::Find<EggShellSync>();
            auto& flesh = *GameObject::Find<EggTerrainSync>();
            std::vector<int> chunks;
            GameObject::Find<EggShellManager>()->CollectActiveChunkIds(chunks);
            for (int i = 0; i < times; ++i) {
                shell.RequestHitChunk(chunks[size_t(random.Int(0, int(chunks.size())))], 0.5f);
                flesh.RequestDig(flesh.transform.ToWorldPoint(random.OnSphere() * 3), 1, 0.3f, {}, {});
            }
        });
        crew.Run(1);
        return std::exchange(blows, 0);
    };
    CHECK(ask(250) < 150);
    CHECK(ask(250) < 20);
    crew.Run(1);
    CHECK(ask(3) == 6); // the guest can continue like anyone else
    auto egg = [](PlayingMember& member) {
        std::vector<int> chunks;
        member.Do([&] { GameObject::Find<EggShellManager>()->CollectActiveChunkIds(chunks); });
        return std::pair(chunks, member.Do([] { return GameObject::Find<EggTerrain>()->Field().density; }));
    };
    CHECK((egg(host) == egg(guest)));
}
