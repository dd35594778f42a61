/*
 * Tests ground queries, paths, agents, areas and surfaces on worlds made of boxes. Each test makes
 * its own Peer and enters its scope before it uses the static Navigation calls. The first three
 * hand a built mesh to Navigation::SetMesh; the last two use colliders and a NavigationSurface, so
 * there the mesh comes from running frames. Agents, too, act only as frames run, so the tests set
 * something, step the peer by 0.02 s at a time and then look at the result.
 */
#include "engine/navigation/Navigation.h"

#include "engine/navigation/NavigationAgent.h"
#include "engine/navigation/NavigationArea.h"
#include "engine/navigation/NavigationSurface.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/physics/BoxCollider.h"

#include <cmath>
#include <doctest/doctest.h>

namespace {

// Bits 0, 1 and 2 of a corner's number choose max over min in x, y and z, so corner 6 is (min.x,
// max.y, max.z). Indices count from the vertices already there, so that several boxes can share
// one geometry.
void AddBox(NavigationGeometry& geometry, Vector3 min, Vector3 max) {
    uint32_t first = uint32_t(geometry.vertices.size());
    for (int i = 0; i < 8; ++i)
        geometry.vertices.push_back({i & 1 ? max.x : min.x, i & 2 ? max.y : min.y, i & 4 ? max.z : min.z});
    // Two triangles for each of five faces, starting with the top; the bottom has none. The
    // corners' order makes the normals point outwards: 2, 6, 7 gives +y.
    for (uint32_t corner :
         {2, 6, 7, 2, 7, 3, 0, 4, 6, 0, 6, 2, 5, 1, 3, 5, 3, 7, 1, 0, 2, 1, 2, 3, 4, 5, 7, 4, 7, 6})
        geometry.triangles.push_back(first + corner);
}

// Two rooms of 10 by 10 m, with a wall between them that ends in a doorway, and an unreachable island.
struct House {
    // The peer must come before its scope: members are made in this order and destroyed in
    // reverse.
    Peer peer{{}};
    Peer::Scope scope{peer};
    House() {
        NavigationGeometry geometry;
        AddBox(geometry, {0, -1, 0}, {20, 0, 10});
        // The floor reaches to z = 10 and the wall to 8.5, which leaves a doorway of 1.5 m.
        AddBox(geometry, {9.8f, 0, 0}, {10.2f, 3, 8.5f});
        AddBox(geometry, {30, -1, 0}, {35, 0, 5});
        Navigation::SetMesh(NavigationMesh::Build(geometry, {}));
        REQUIRE(Navigation::HasMesh());
    }
};
}

TEST_CASE("things kilometres away cost neither ground to walk on nor memory") {
    Peer peer{{}};
    Peer::Scope scope{peer};
    NavigationGeometry geometry;
    AddBox(geometry, {0, -1, 0}, {20, 0, 10});
    // This slab has the same kind of flat top as the first one, so only its distance can keep it
    // out of the mesh.
    AddBox(geometry, {9000, -1, 9000}, {9010, 0, 9010});
    Navigation::SetMesh(NavigationMesh::Build(geometry, {}));
    CHECK(Navigation::Sample({5, 0, 5}, 1));
    CHECK(!Navigation::Sample({9005, 0, 9005}, 1));
}

TEST_CASE("paths lead through doors, end at the nearest point when there is no way, and rays stop at walls") {
    House house;
    NavigationPath path;
    CHECK(Navigation::FindPath({2, 0, 2}, {18, 0, 2}, NavigationMesh::AllAreas, path));
    CHECK(path.status == NavigationPath::Complete);
    // The straight line is 16 m. The detour through the doorway at z > 8.5 makes it a little over
    // 21 m.
    CHECK(path.Length() > 20);
    CHECK(path.Length() < 22);
    // The island is 10 m from the floor. FindPath still succeeds, but only with a partial path; 25
    // m beyond the island, it finds no ground for the target and fails.
    CHECK(Navigation::FindPath({2, 0, 2}, {32, 0, 2}, NavigationMesh::AllAreas, path));
    CHECK(path.status == NavigationPath::Partial);
    CHECK(!Navigation::FindPath({2, 0, 2}, {60, 0, 2}, NavigationMesh::AllAreas, path));

    // The ground is 5 m below this point, out of reach for a range of 3, but only 2 m below the
    // next one.
    CHECK(!Navigation::Sample({2, 5, 2}, 3));
    CHECK(Distance(*Navigation::Sample({2, 2, 2}, 3), {2, 0, 2}) < 0.2f);
    auto wall = Navigation::Raycast({2, 0, 2}, {18, 0, 2});
    REQUIRE(wall);
    CHECK(std::abs(wall->x - 9.5f) < 0.2f); // a radius before it
    // An empty result means that the ray got to its end, which here is in front of the wall.
    CHECK(!Navigation::Raycast({2, 0, 2}, {8, 0, 8}));
    CHECK(Navigation::MoveAlong({9, 0, 5}, {3, 0, 1}).x < 9.7f); // slides along the wall
}

TEST_CASE("an agent walks to its destination, or lets other code move the body") {
    House house;
    auto& agent = GameObject::Create("robot").Add<NavigationAgent>();
    agent.Warp({2, 0, 2});
    CHECK(agent.IsOnMesh());
    // The path is only found in the next frame. Until then it is pending and the remaining
    // distance is infinite, so that nobody takes a distance of 0 for an arrival.
    CHECK(agent.SetDestination({18, 0, 2}));
    CHECK(agent.IsPathPending());
    CHECK(std::isinf(agent.RemainingDistance()));
    house.peer.Frame(0.02);
    CHECK(agent.PathStatus() == NavigationPath::Complete);
    // Asking for the same destination keeps the path instead of starting over.
    agent.SetDestination({18, 0, 2});
    CHECK(!agent.IsPathPending());

    int frames = 0;
    while (agent.HasPath() && ++frames < 1000) house.peer.Frame(0.02);
    CHECK(Distance(agent.transform.Position(), {18, 0, 2}) < 0.3f);
    // 21 m at 3.5 m/s take 6 s; 1.5 s more are allowed for turning and braking, which makes fewer
    // than 375 frames.
    CHECK(frames * 0.02f < 21 / 3.5f + 1.5f);
    for (int i = 0; i < 3; ++i) { // asking again and again doesn't hide that it has arrived
        agent.SetDestination({18, 0, 2});
        CHECK(agent.RemainingDistance() == 0);
        house.peer.Frame(0.02);
    }
    // Two metres away from the destination, the same request needs a new path again.
    agent.Move({-2, 0, 0});
    agent.SetDestination({18, 0, 2});
    CHECK(agent.IsPathPending());

    // The mesh's corners are a little off the ground where it slopes.
    agent.Warp({14, 0, 2});
    // The middle corner floats 0.2 m above flat ground. The agent has to pass it without ever
    // reaching its height.
    agent.SetPath({NavigationPath::Complete, {{14, 0, 2}, {16, 0.2f, 2}, {18, 0, 2}}});
    for (int i = 0; i < 150; ++i) house.peer.Frame(0.02);
    CHECK(Distance(agent.transform.Position(), {18, 0, 2}) < 0.3f);

    // From here on the agent only plans: its velocity points to the destination while the body
    // stays exactly where it is.
    agent.updatePosition = false;
    agent.SetDestination({12, 0, 2});
    Vector3 body = agent.transform.Position();
    for (int i = 0; i < 20; ++i) house.peer.Frame(0.02);
    CHECK(agent.transform.Position() == body);
    CHECK(agent.DesiredVelocity().x < -3);
    // The code that moves the body tells the agent where it has got to.
    agent.SetNextPosition(body + Vector3(-1, 0, 0));
    CHECK(agent.NextPosition().x == doctest::Approx(body.x - 1));

    // Only the next frame shows that there is no ground near this destination.
    agent.SetDestination({60, 0, 2});
    house.peer.Frame(0.02);
    CHECK(agent.PathStatus() == NavigationPath::Invalid);
    CHECK(std::isinf(agent.RemainingDistance()));

    agent.SetEnabled(false);
    CHECK(!agent.IsOnMesh());
    CHECK(!agent.SetDestination({2, 0, 2}));
}

TEST_CASE("there is no way through a shut door until it opens, and agents can avoid marked ground") {
    Peer peer({});
    Peer::Scope scope(peer);
    auto box = [](Vector3 center, Vector3 size, const char* layer = "Default") -> GameObject& {
        GameObject& object = GameObject::Create("Box");
        object.SetLayer(Layers::Number(layer));
        object.transform.SetPosition(center);
        object.Add<BoxCollider>().SetBox({}, size);
        return object;
    };
    box({0, -0.5f, 0}, {20, 1, 10});
    // This wall covers z from -5 to -1 and the next one from 1 to 4. That leaves the doorway
    // between them and a gap of 1 m at the floor's edge.
    box({0, 1.5f, -3}, {0.4f, 3, 4}); // a wall with a doorway of 2 m, and a longer way round it
    box({0, 1.5f, 2.5f}, {0.4f, 3, 3});
    GameObject& leaf = box({0, 1, 0}, {0.1f, 2, 2}, "Doors");
    auto area = [](Vector3 center, Vector3 size, uint32_t number) -> NavigationArea& {
        auto& area = GameObject::Create("Area").Add<NavigationArea>();
        area.center = center;
        area.size = size;
        area.area = number;
        return area;
    };
    // The leaf fills the doorway, so this area is shut for as long as the leaf is there.
    area({0, 1, 0}, {1, 2.4f, 2}, 0).shutBy = {"Doors"};
    // Marks the gap at the floor's edge as area 3, so that a mask can exclude the longer way.
    area({0, 1, 4.5f}, {2, 2.4f, 1}, 3);
    area({-8, 0, 0}, {1, 1, 20}, 0).isGround = false;
    // The leaf must not become part of the mesh, or the doorway would stay blocked after it is
    // gone.
    GameObject::Create("Surface").Add<NavigationSurface>().ignoredLayers = {"Doors"};
    for (int i = 0; i < 20; ++i) peer.Frame(0.02);

    // A partial path counts as 0, the same as none.
    auto length = [](uint32_t areas = NavigationMesh::AllAreas) {
        NavigationPath path;
        Navigation::FindPath({-5, 0, 0}, {5, 0, 0}, areas, path);
        return path.status == NavigationPath::Complete ? path.Length() : 0;
    };
    // Through the doorway it would be 10 m. Round the wall's end at z = 4 it is at least 2 *
    // sqrt(25 + 16), about 12.8 m.
    CHECK(length() > 12);
    // Each area number has a bit in the mask. Without bit 3 only the shut doorway is left.
    CHECK(length(~(1u << 3)) == 0);
    CHECK(Navigation::Sample({-9, 0, 0}, 0.3f));
    CHECK_FALSE(Navigation::Sample({-8, 0, 0}, 0.3f));

    auto& agent = GameObject::Create("robot").Add<NavigationAgent>();
    agent.areas = ~(1u << 3);
    agent.Warp({-5, 0, 0});
    agent.SetDestination({5, 0, 0});
    for (int i = 0; i < 300; ++i) peer.Frame(0.02);
    // Six seconds are plenty to get across, so the agent has been held back on its side.
    CHECK(agent.NextPosition().x < 0);
    Destroy(leaf);
    for (int i = 0; i < 300; ++i) peer.Frame(0.02);
    CHECK(length() == doctest::Approx(10).epsilon(0.01));
    agent.SetDestination({5, 0, 0});
    for (int i = 0; i < 300; ++i) peer.Frame(0.02);
    CHECK(agent.NextPosition().x > 4.5f);
}

TEST_CASE("a scene that follows another keeps its own mesh") {
    Peer peer({});
    Peer::Scope scope(peer);
    GameObject* scene = nullptr;
    for (float size : {6, 8}) {
        // The old scene's surface goes away in the same frame in which the new one starts, and its
        // OnDestroy must not take the new mesh with it.
        if (scene) Destroy(*scene);
        scene = &GameObject::Create("Scene");
        scene->Add<BoxCollider>().SetBox({}, {size, 1, size});
        scene->Add<NavigationSurface>();
        peer.Frame(0.02);
        CHECK(Navigation::HasMesh());
    }
    Destroy(*scene);
    peer.Frame(0.02);
    CHECK(!Navigation::HasMesh());
}
