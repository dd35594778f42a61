#include "engine/effects/ImpactObject.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/testing/Crew.h"
#include "engine/net/testing/TestContent.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Testing.h"
#include "game/effects/TaggedImpactEffects.h"

#include <doctest/doctest.h>

// The host drops a crate. Only its own physics feels the fall; the clients see the dust all the same, once, and when
// they see the crate land.
TEST_CASE("all peers see the dust of a body that only one of them moves") {
    TestContent content{
        {"Dust", R"({"components": {"ParticleSystem": {"burst": [3, 3], "rate": 0, "lifetime": [9, 9]}}})"},
        {"Wood", R"({"effects": [{"effect": "Dust", "minSpeed": 2}]})"},
        {"Prefabs/Crate",
         R"({"components": {"NetworkIdentity": {}, "NetworkTransform": {"mover": "Owner"}, "NetworkImpactRelay": {},
            "BoxCollider": {}, "Rigidbody": {}, "ImpactObject": {"surface": "Wood"}}})"}};
    Crew<> crew{3, content.path};
    auto dust = [&](size_t peer) {
        return crew[peer].Do([] { return GameObject::FindAll<ParticleSystem>().size(); });
    };
    for (size_t i = 0; i < 3; ++i)
        crew[i].Do([] {
            GameObject& floor = GameObject::Create("floor");
            floor.transform.SetPosition({0, -0.5f, 0});
            floor.Add<BoxCollider>().SetBox({}, {10, 1, 10});
            floor.Add<ImpactEffects>();
        });
    GameObject& crate = crew.Host().Do([]() -> GameObject& {
        GameObject& crate = Instantiate(*Assets::LoadTemplate("Prefabs/Crate"), {0, 1.5f, 0}, {});
        NetworkServer::Spawn(crate);
        return crate;
    });
    crew.RunUntil([&] { return dust(1) > 0; }, 1);
    CHECK(crew[1].Do([] { return GameObject::FindByName("Crate")->transform.Position().y; }) < 0.55f);
    crew.Run(0.3);
    for (size_t i = 0; i < 3; ++i) CHECK(dust(i) == 1);

    // A guest drops it, and it sticks where it lands.
    crew.Host().Do([&] { NetworkServer::SetOwner(crate, NetworkServer::FindConnection(1)); });
    crew.Run(0.2);
    auto& body = *crew[1].Do([] { return GameObject::Find<Rigidbody>(); });
    crew[1].Do([&] { body.Teleport({0, 1.5f, 0}, {}); });
    crew.RunUntil([&] { return dust(1) == 2; }, 1);
    crew[1].Do([&] { body.SetKinematic(true); });
    crew.Run(0.5);
    for (size_t i = 0; i < 3; ++i) CHECK(dust(i) == 2);
}

TEST_CASE("things sound according to what they fall on") {
    SmallWorld world;
    auto& effects = GameObject::Create("effects").Add<TaggedImpactEffects>();
    effects.usualSurface = Assets::Load<ImpactMaterial>("Effects/Surfaces/Concrete");
    effects.surfaces = {{SurfaceType::Wood, Assets::Load<ImpactMaterial>("Effects/Surfaces/Wood")}};
    BoxCollider &table = world.Box({0, -0.5f, 0}, {4, 1, 4}), &floor = world.Box({10, -0.5f, 0}, {4, 1, 4});
    HitSurfaceTag::Add(table.gameObject, SurfaceType::Wood);
    HitSurfaceTag::Add(floor.gameObject, SurfaceType::Metal); // has no entry
    for (float x : {0.0f, 10.0f}) {
        BoxCollider& crate = world.Box({x, 1, 0}, {0.4f, 0.4f, 0.4f});
        world.Free(crate);
        crate.gameObject.Add<ImpactObject>();
    }
    std::string heard;
    for (int i = 0; i < 40; ++i) {
        world.Run(0.02);
        for (const char* name : {"Wood", "Concrete"})
            if (GameObject* knock = GameObject::FindByName(name); knock && heard.find(name) == heard.npos)
                heard += fmt::format("{}{} ", name, knock->transform.Position().x > 5 ? 2 : 1);
    }
    CHECK(heard == "Wood1 Concrete2 ");
}
