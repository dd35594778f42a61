// Shoring spikes in a session.
#include "game/terrain/TerrainSpike.h"

#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Physics.h"
#include "engine/render/Light.h"
#include "game/deposits/FreedDeposit.h"
#include "game/pickups/PhysicsPickup.h"
#include "game/player/Player.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"

#include <algorithm>
#include <doctest/doctest.h>

namespace {
// The newest one, as others are there for the first shift
TerrainSpike& SpikeOf(SessionMember& member) {
    return member.Do([]() -> TerrainSpike& {
        auto spikes = GameObject::FindAll<TerrainSpike>();
        return **std::max_element(spikes.begin(), spikes.end(), [](TerrainSpike* a, TerrainSpike* b) {
            return a->Identity().NetId() < b->Identity().NetId();
        });
    });
}
}

TEST_CASE("a spike keeps the flesh around it open overnight, until it is dug out") {
    PlayerCrew crew(2);
    crew.AwaitWorlds();
    EggTerrainSync& sync =
        crew.Host().Do([]() -> EggTerrainSync& { return *GameObject::Find<EggTerrainSync>(); });
    auto isSolid = [&](Vector3 local) {
        const EggTerrain& terrain = *sync.gameObject.Get<EggTerrain>();
        return terrain.IsSolidAt(sync.transform.ToWorldPoint(local), terrain.Field().density,
                                 terrain.TextureSize());
    };
    // Two rooms: one with a spike in its wall, one without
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
    crew.Join();
    crew.AwaitWorlds();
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

TEST_CASE("players drive a spike into the wall in front of them, and pull it out again") {
    PlayerCrew crew(1);
    crew.Join({.delay = 0.1});
    crew.AwaitWorlds();
    Vector3 room;
    crew.Host().Do([&] {
        auto& sync = *GameObject::Find<EggTerrainSync>();
        room = sync.transform.ToWorldPoint({3.4f, 0, 0});
        for (float height : {-0.4f, 0.4f})
            sync.ServerExplode(room + Vector3{0, height, 0}, 1, 1.3f, 0, {}, 0);
    });
    crew.Run(1);
    crew.Host().Do([&] {
        // Nothing is in the way, whatever was buried there.
        for (PhysicsPickup* piece : GameObject::FindAll<PhysicsPickup>()) Destroy(piece->gameObject);
        for (FreedDeposit* deposit : GameObject::FindAll<FreedDeposit>()) Destroy(deposit->gameObject);
        NetworkServer::Spawn(Instantiate(*Assets::LoadTemplate("Prefabs/Tools/ShoringSpike"), room, {}));
    });
    PlayingMember& digger = crew[1];
    digger.Stand(room + Vector3{0, -1.4f, 0}, room + Vector3{0, 0, 3});
    crew.Run(0.5);
    digger.Do([&] {
        auto& holder = *digger.Body()->gameObject.Get<PlayerItemHolder>();
        holder.PickUp(SpikeOf(digger));
        digger.Body()->gameObject.Get<NetworkItemSync>()->RequestPickUp(SpikeOf(digger));
    });
    crew.Run(1);
    CHECK(SpikeOf(crew.Host()).holder);
    CHECK(!SpikeOf(crew.Host()).IsEmbedded());
    CHECK(digger.Do([&] { return SpikeOf(digger).HasActionTarget(); }));
    digger.HoldButton();
    crew.Run(0.1);
    digger.HoldButton("leftButton", false);
    float deepest[2]{}, back = 0;
    for (int i = 0; i < 100; ++i) {
        crew.Frame();
        for (size_t k = 0; k < 2; ++k) {
            float depth = SpikeOf(crew[k]).transform.Position().z - room.z;
            deepest[k] = Max(deepest[k], depth);
            back = Max(back, deepest[k] - depth);
        }
    }
    CHECK(back < 0.1f); // it doesn't jump out again
    Vector3 place = SpikeOf(crew.Host()).transform.Position();
    CHECK(place.z > room.z + 0.5f);
    for (size_t i = 0; i < 2; ++i) {
        CHECK(SpikeOf(crew[i]).IsEmbedded());
        CHECK(!SpikeOf(crew[i]).holder);
        CHECK(Distance(SpikeOf(crew[i]).transform.Position(), place) < 0.01f);
    }

    // A save brings it back in its place.
    crew.Host().Do([&] {
        TerrainSpike& spike = SpikeOf(crew.Host());
        auto saved = spike.GetItemSaveData();
        CHECK(saved["embedded"] == "1");
        spike.ServerComeLoose();
        spike.transform.SetPosition(place);
        spike.ApplyItemSaveData(saved);
        CHECK(spike.IsEmbedded());
    });
    crew.Run(0.5);

    digger.LookAt(place);
    crew.Run(0.2);
    digger.Tap(Key::E);
    crew.Run(1);
    for (size_t i = 0; i < 2; ++i) {
        CHECK(!SpikeOf(crew[i]).IsEmbedded());
        CHECK(SpikeOf(crew[i]).holder);
    }
}
