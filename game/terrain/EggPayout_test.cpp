// What the crew gets for digging in the egg.
#include "game/daycycle/DailyTaskManager.h"
#include "game/economy/ResourceTypeNames.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/terrain/EggFleshPickup.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/terrain/FleshSpawnPlacer.h"

#include "engine/math/Random.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"

#include <algorithm>
#include <doctest/doctest.h>

namespace {

// All pieces lying around, by id
std::string Describe(SessionMember& member) {
    return member.Do([] {
        std::vector<ResourcePickup*> pickups = GameObject::FindAll<ResourcePickup>();
        std::sort(pickups.begin(), pickups.end(), [](auto* a, auto* b) { return a->Id < b->Id; });
        std::string text;
        for (ResourcePickup* pickup : pickups) {
            Vector3 place = pickup->transform.Position();
            text += fmt::format("{}: {} {} at {:.2f} {:.2f} {:.2f}\n", pickup->Id, pickup->Units,
                                ResourceTypeNames::NameKey(pickup->Type), place.x, place.y, place.z);
        }
        return text;
    });
}
}

TEST_CASE("a hole pays its volume in pieces that roll out of it and come to rest") {
    PlayerCrew crew(2);
    crew.AwaitWorlds();
    for (size_t i = 0; i < 2; ++i) crew[i].Do([] { GameObject::FindByName("egg-shell")->SetActive(false); });
    float mined = 0;
    crew.Host().Do([&] {
        auto& sync = *GameObject::Find<EggTerrainSync>();
        EggTerrainSync::ServerMined().Add(&sync, [&](Vector3, float volume) { mined += volume; });
    });
    // A shaft, and a blast at its end
    for (float x = 4.6f; x > 3; x -= 0.3f) {
        crew.Host().Do([&] {
            auto& sync = *GameObject::Find<EggTerrainSync>();
            sync.RequestDig(sync.transform.ToWorldPoint({x, -1, 0}), 1, 0.6f, {1, 0, 0}, 255);
        });
        crew.Run(0.5);
    }
    crew.Host().Do([&] {
        auto& sync = *GameObject::Find<EggTerrainSync>();
        sync.ServerExplode(sync.transform.ToWorldPoint({3, -1, 0}), 1, 1, 0.1f, {}, 0);
    });
    crew.Run(0.5);
    CHECK(mined > 3);
    auto flying = [](SessionMember& member) {
        return member.Do([] { return GameObject::FindAll<EggFleshPickup>().size(); });
    };
    CHECK(flying(crew[0]) > 5);
    CHECK(Abs(float(flying(crew[0])) - float(flying(crew[1]))) <
          5); // the client learns about some of them a little later

    crew.RunUntil([&] { return flying(crew[0]) == 0 && flying(crew[1]) == 0; }, 60);
    crew.Run(1);
    CHECK(Describe(crew[0]) == Describe(crew[1]));
    crew.Host().Do([&] {
        const EggTerrain& terrain = *GameObject::Find<EggTerrain>();
        int units = 0, away = 0, astray = 0;
        std::vector<ResourcePickup*> pickups = GameObject::FindAll<ResourcePickup>();
        for (ResourcePickup* pickup : pickups) {
            Vector3 place = pickup->transform.Position();
            units += pickup->Units;
            away += Distance(place, terrain.transform.Position()) > 6;
            astray +=
                place.y < -1.6f || terrain.IsSolidAt(place, terrain.Field().density, terrain.TextureSize());
        }
        CHECK(units ==
              doctest::Approx(ResourcePickupManager::Instance()->VolumeToUnits(mined)).epsilon(0.05));
        CHECK(away > int(pickups.size()) * 3 / 4);
        CHECK(astray == 0); // in the flesh, or through it
    });
}

TEST_CASE("small digs in two layers by turns pay their volume, and no more") {
    PlayerCrew crew(1);
    crew.AwaitWorlds();
    float mined = 0;
    auto dig = [&](Vector3 place, float strength, float radius, bool isPaid) {
        crew.Host().Do([&] {
            auto& sync = *GameObject::Find<EggTerrainSync>();
            place = sync.transform.ToWorldPoint(place);
            if (isPaid)
                sync.RequestDig(place, strength, radius, {0, 0, 1}, 255);
            else
                sync.RequestTerraform(place, strength, radius, 255);
        });
        crew.Run(0.1);
    };
    crew.Host().Do([&] {
        GameObject::FindByName("egg-shell")->SetActive(false);
        auto& sync = *GameObject::Find<EggTerrainSync>();
        EggTerrainSync::ServerMined().Add(&sync, [&](Vector3, float volume) { mined += volume; });
    });
    for (float z = 5; z > 3.6f; z -= 0.2f) dig({0, -1, z}, 1, 0.5f, false); // to the second layer
    for (int i = 0; i < 40; ++i) {
        dig({4.8f - 0.02f * float(i), -1, 0}, 0.3f, 0.35f, true);
        dig({0, -1, 3.3f - 0.02f * float(i)}, 0.3f, 0.35f, true);
    }
    crew.RunUntil(
        [&] { return crew.Host().Do([] { return GameObject::FindAll<EggFleshPickup>().empty(); }); }, 60);
    crew.Host().Do([&] {
        int units = 0;
        for (ResourcePickup* pickup : GameObject::FindAll<ResourcePickup>()) units += pickup->Units;
        int fair = ResourcePickupManager::Instance()->VolumeToUnits(mined);
        CHECK(fair > 10);
        CHECK(units > fair / 2);
        CHECK(units <= fair);
    });
}

TEST_CASE("widening a hole bit by bit gets through the plating, and again once the egg is whole") {
    PlayerCrew crew(1);
    crew.AwaitWorlds();
    auto isAsked = [&] {
        return crew.Host().Do([] { return DailyTaskManager::AsksFor(WorkOrderVerb::BreachLayer); });
    };
    auto digsNeeded = [&] {
        crew.Host().Do(
            [] { DailyTaskManager::Instance()->LoadSaveData({.stepKey = "WorkOrder_Step_Breach"}); });
        CHECK(isAsked());
        int digs = 0;
        for (float x = 2.8f; x > 1.6f && isAsked(); x -= 0.02f, ++digs) {
            crew.Host().Do([&] {
                auto& sync = *GameObject::Find<EggTerrainSync>();
                sync.RequestDig(sync.transform.ToWorldPoint({x, -1, 0}), 0.3f, 0.3f, {1, 0, 0}, 255);
            });
            crew.Run(0.1);
        }
        CHECK_FALSE(isAsked());
        return digs;
    };
    int digs = digsNeeded();
    crew.Host().Do([] { GameObject::Find<EggTerrainSync>()->BroadcastReset(); });
    CHECK(digsNeeded() == digs);
}

TEST_CASE("a blast at the egg's foot throws nothing under the floor") {
    PlayerCrew crew(1);
    crew.AwaitWorlds();
    int under = crew.Host().Do([] {
        constexpr float Floor = -1.5f, Spread = 2;
        constexpr Vector3 Centre{0, -0.5f, 3};
        int count = 0, layer = Assets::LoadTemplate("Prefabs/Egg/FleshPiece")->Layer();
        for (int i = 0; i < 200; ++i) {
            Vector3 wanted = Centre + Dice().InSphere() * Spread;
            count += FleshSpawnPlacer::InBlast(layer, wanted, Centre, Spread, 0.1f).y < Floor;
        }
        return count;
    });
    CHECK(under == 0);
}
