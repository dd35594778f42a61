// How networked objects are identified, in sessions and in saved worlds.
#include "engine/base/Hash.h"
#include "engine/data/Json.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkTemplates.h"
#include "engine/net/testing/Crew.h"
#include "engine/net/testing/TestContent.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Scene.h"

#include <doctest/doctest.h>

TEST_CASE("scene objects are known by ids and names, never by their neighbours") {
    auto scene = [](const std::string& objects) {
        return TestContent{
            {"Prefabs/Door", R"({"components": {"NetworkIdentity": {"loose": true}}, "children": [
                                 {"id": "lock", "components": {"NetworkIdentity": {}}}]})"},
            {"Scenes/Hall", R"({"objects": [)" + objects + "]}"}};
    };
    auto ids = [](const TestContent& content) {
        Peer peer{{.contentFolder = content.path}};
        Peer::Scope scope(peer);
        Scenes::Load("Hall");
        std::vector<uint64_t> ids;
        for (NetworkIdentity* identity : GameObject::FindAll<NetworkIdentity>())
            ids.push_back(identity->SceneId());
        return ids;
    };
    const std::string doors = R"({"id": "north", "template": "Prefabs/Door"},
                                 {"name": "South", "template": "Prefabs/Door"})";
    CHECK(ids(scene(doors)) == std::vector{Fnv1a64("Hall#north"), Fnv1a64("Hall#north/lock"),
                                           Fnv1a64("Hall/South"), Fnv1a64("Hall/South/lock")});
    CHECK(ids(scene(R"({"name": "Neighbour"},)" + doors)) == ids(scene(doors)));
    CHECK_THROWS_AS(ids(scene(doors + R"(, {"name": "South", "template": "Prefabs/Door"})")), JsonError);
}

TEST_CASE("a template that was moved keeps the id that it specifies") {
    TestContent content{
        {"Prefabs/New/Crate",
         R"({"assetId": "Prefabs/Crate", "components": {"NetworkIdentity": {"loose": true}}})"},
        {"Prefabs/Barrel", R"({"components": {"NetworkIdentity": {"loose": true}}})"}};
    Peer peer{{.contentFolder = content.path}};
    Peer::Scope scope(peer);
    GameObject* crate = NetworkTemplates::Find(Fnv1a32("Prefabs/Crate"));
    REQUIRE(crate);
    CHECK(NetworkTemplates::IdOf(*crate) == Fnv1a32("Prefabs/Crate"));
    CHECK(NetworkTemplates::IdOf("Prefabs/Barrel") == Fnv1a32("Prefabs/Barrel"));
}

namespace {
class Sleeper : public NetworkComponent {
    COMPONENT(Sleeper, NetworkComponent);

public:
    std::string life;

protected:
    void Awake() override { life += "awake "; }
    void OnServerStart() override { life += "server "; }
    void OnClientStart() override { life += "client "; }
    void OnEnable() override { life += "enabled "; }
};
COMPONENT_CLASS(Sleeper) {}
}

TEST_CASE("a component on an inactive object is awake before its session starts") {
    TestContent content{
        {"Prefabs/Player", R"({"components": {"NetworkIdentity": {"loose": true}}, "children": [
                                               {"active": false, "components": {"Sleeper": {}}}]})"}};
    Crew crew(2, content.path);
    for (auto [member, life] : {std::pair(0, "awake server client "), std::pair(1, "awake client ")})
        crew[size_t(member)].Do([&, life = life] {
            for (Sleeper* sleeper : GameObject::FindAll<Sleeper>(true)) {
                CHECK(sleeper->life == life);
                sleeper->gameObject.SetActive(true);
                CHECK(sleeper->life == std::string(life) + "enabled ");
            }
        });
}
