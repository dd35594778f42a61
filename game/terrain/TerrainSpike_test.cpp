// Shoring spikes in a session.
#include "game/terrain/TerrainSpike.h"

#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Physics.h"
#include "engine/render/Light.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"

#include <doctest/doctest.h>

namespace {
TerrainSpike& SpikeOf(SessionMember& member) {
    return member.Do([]() -> TerrainSpike& { return *GameObject::Find<TerrainSpike>(); });
}
}

TEST_CASE("a spike keeps its place in the flesh open over nights, until it is dug out") {
    PlayerCrew crew(2);
    auto isReady = [](PlayingMember& member) {
        return member.InWorld() && member.Do([] { return GameObject::Find<EggTerrain>()->IsInitialized(); });
    };
    crew.RunUntil([&] { return isReady(crew[0]) && isReady(crew[1]); }, 60);
    EggTerrainSync& sync =
        crew.Host().Do([]() -> EggTerrainSync& { return *GameObject::Find<EggTerrainSync>(); });
    auto isSolid = [&](Vector3 local) {
        const EggTerrain& terrain = *sync.gameObject.Get<EggTerrain>();
        return terrain.IsSolidAt(sync.transform.ToWorldPoint(local), terrain.Field().density,
                                 terrain.TextureSize());
    };
    // Two rooms: one with a spike in its wall, one without.
    constexpr Vector3 Shored{3.6f, 0, 0}, Left{-3.6f, 0, 0};
    crew.Host().Do([&] {
        for (Vector3 room : {Shored, Left})
            sync.ServerExplode(sync.transform.ToWorldPoint(room), 1, 1.1f, 0, {}, 0);
    });
    crew.Run(1);
    crew.Host().Do([&] {
        RaycastHit wall;
        REQUIRE(Physics::Raycast(sync.transform.ToWorldPoint(Shored), {0, 0, 1}, wall, 3, 1));
        GameObject& object = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/ShoringSpike"),
                                         sync.transform.ToWorldPoint(Shored), {});
        NetworkServer::Spawn(object);
        object.Get<TerrainSpike>()->ServerEmbed(wall.point, wall.normal);
    });
    crew.Run(2);
    PlayingMember& joiner = crew.Join();
    crew.RunUntil([&] { return isReady(joiner); }, 60);
    crew.Run(1);
    for (size_t i = 0; i < 3; ++i) {
        TerrainSpike& spike = SpikeOf(crew[i]);
        CHECK(spike.IsEmbedded());
        CHECK(Distance(spike.transform.Position(), SpikeOf(crew.Host()).transform.Position()) < 0.01f);
        CHECK(spike.gameObject.GetInChildren<Light>()->IsEnabled() == spike.LightGranted);
    }

    for (int night = 0; night < 8; ++night) {
        crew.Host().Do([&] { sync.StartRoutine(sync.ServerHealOvernight()); });
        crew.Run(1);
    }
    CHECK(isSolid(Left));
    CHECK(!isSolid(Shored));
    CHECK(SpikeOf(crew.Host()).IsEmbedded());

    // It falls once the flesh behind it is gone for good.
    for (int i = 0; i < 4; ++i) {
        crew.Host().Do([&] {
            sync.ServerExplode(SpikeOf(crew.Host()).transform.Position(), 1, 1.0f + 0.1f * float(i), 0, {},
                               0);
        });
        crew.Run(1.5);
    }
    for (size_t i = 0; i < 3; ++i) CHECK(!SpikeOf(crew[i]).IsEmbedded());
    float height = SpikeOf(crew.Host()).transform.Position().y;
    crew.Host().Do([&] { sync.ServerExplode(SpikeOf(crew.Host()).transform.Position(), 1, 1.5f, 0, {}, 0); });
    crew.Run(2);
    CHECK(SpikeOf(crew.Host()).transform.Position().y < height - 0.1f);
}
