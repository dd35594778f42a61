// Agents find their way. With EGGSHIFT_PICTURES=FOLDER, a picture of the paths is saved there.
#include "engine/navigation/NavigationAgent.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Scene.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/Picture.h"
#include "game/facility/SwingDoor.h"
#include "game/facility/testing/Doors.h"
#include "game/tunnel/TunnelFillVolume.h"

#include <doctest/doctest.h>

TEST_CASE("agents find their way through the facility") {
    Peer peer({});
    Peer::Scope scope(peer);
    Scenes::Load("Facility");
    for (int i = 0; i < 20; ++i) peer.Frame(0.02);
    NavigationPath shut;
    Navigation::FindPath({7.6f, 0, -25.7f}, {-24, 0, -3}, NavigationMesh::AllAreas, shut);
    CHECK(shut.status == NavigationPath::Partial);
    TakeDoorsOut();
    for (int i = 0; i < 20; ++i) peer.Frame(0.02);

    struct Way {
        const char* name;
        Vector3 from, to;
    };
    for (auto [name, from, to] : {Way{"quarters to garage", {7.6f, 0, -25.7f}, {-24, 0, -3}},
                                  Way{"office to pit", {22, 0, 4}, {0, -1.5f, -8}},
                                  Way{"depot to lab", {-12.6f, 0, 24}, {0, 0, 24}}}) {
        CAPTURE(name);
        GameObject& walker = GameObject::Create(name);
        walker.transform.SetPosition(from);
        auto& agent = walker.Add<NavigationAgent>();
        REQUIRE(agent.SetDestination(to));
        float length = 0;
        for (int frame = 0; frame < 3000 && Distance(walker.transform.Position(), to) > 0.3f; ++frame) {
            Vector3 before = walker.transform.Position();
            peer.Frame(0.02);
            length += Distance(before, walker.transform.Position());
            if (frame % 15 == 0) {
                auto& mark = GameObject::Create("Mark").Add<MeshRenderer>();
                mark.mesh = LoadAsset(Json::Parse(R"({"ball": 0.12, "color": "#ff5020"})"), (Mesh*)nullptr);
                mark.transform.SetPosition(before + Vector3(0, 0.2f, 0));
            }
        }
        CHECK(Distance(walker.transform.Position(), to) < 0.3f);
        CHECK(length < Distance(from, to) * 2.2f);
    }

    // Released creatures land on the nearest ground, so there must be none on roofs and machines.
    for (float x = -38; x < 38; ++x)
        for (float z = -30; z < 44; ++z)
            for (float y = 1.5f; y < 34; ++y) {
                std::optional<Vector3> ground = Navigation::Sample({x, y, z}, 0.6f);
                if (!ground || ground->y < 1) continue;
                NavigationPath down;
                Navigation::FindPath(*ground, {0, -1.5f, -8}, NavigationMesh::AllAreas, down);
                INFO("at ", x, ", ", y, ", ", z);
                REQUIRE(down.status == NavigationPath::Complete);
            }

    // Nor in the tunnel's earth, or the chicken would hide in it.
    auto fills = GameObject::FindAll<TunnelFillVolume>();
    REQUIRE(fills.size() == 3);
    for (const TunnelFillVolume* earth : fills) {
        Vector3 middle = earth->transform.Position();
        CHECK_FALSE(Navigation::Sample({middle.x, 0, middle.z}, 1));
    }

    const char* folder = getenv("EGGSHIFT_PICTURES");
    if (!folder) return;
    auto& eye = GameObject::Create("Eye").Add<Viewpoint>();
    eye.transform.SetPose({0, 17, -17}, Quaternion::Euler(60, 0, 0));
    eye.fieldOfView = 90;
    SavePng(RenderPicture(eye, 1280, 720), std::string(folder) + "/ways.png");
}

TEST_CASE("agents behind an open door walk around its leaf") {
    Peer peer({});
    Peer::Scope scope(peer);
    Scenes::Load("Facility");
    for (int i = 0; i < 20; ++i) peer.Frame(0.02);
    for (SwingDoor* door : GameObject::FindAll<SwingDoor>()) {
        door->transform.SetLocalRotation(Quaternion::Euler(0, -95, 0));
        door->gameObject.SetLayer(Layers::Number("OpenDoors"));
    }
    for (int i = 0; i < 20; ++i) peer.Frame(0.02);
    NavigationPath way;
    Navigation::FindPath({13.9f, 0, 17.7f}, {13.4f, 0, 22}, NavigationMesh::AllAreas, way);
    CHECK(way.status == NavigationPath::Complete);
    CHECK(way.corners[1].z < 17);
}
