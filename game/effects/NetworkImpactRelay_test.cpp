#include "engine/effects/ImpactEffects.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/testing/Crew.h"
#include "engine/net/testing/TestContent.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/BoxCollider.h"

#include <doctest/doctest.h>

// The host drops a crate. Only its own physics feels the fall; the clients see the dust all the same, once.
TEST_CASE("all peers see the dust of a body that only one of them moves") {
    TestContent content{
        {"Dust", R"({"components": {"ParticleSystem": {"burst": [3, 3], "rate": 0, "lifetime": [9, 9]}}})"},
        {"Wood", R"({"effects": [{"effect": "Dust", "minSpeed": 2}]})"},
        {"Prefabs/Crate",
         R"({"components": {"NetworkIdentity": {}, "NetworkTransform": {}, "NetworkImpactRelay": {},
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
    crew.Host().Do([] {
        NetworkServer::Spawn(
            Instantiate(*Assets::LoadTemplate("Prefabs/Crate"), Vector3(0, 1.5f, 0), Quaternion()));
    });
    crew.Run(0.3);
    CHECK(dust(1) == 0);
    crew.Run(0.5);
    for (size_t i = 0; i < 3; ++i) CHECK(dust(i) == 1);
}
