// What the game ships: all of it must load, and a crew must be able to walk through the facility.
#include "engine/base/Log.h"
#include "engine/geometry/Mesh.h"
#include "engine/navigation/NavigationAgent.h"
#include "engine/navigation/NavigationArea.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Scene.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Material.h"
#include "engine/render/Renderer.h"
#include "game/audio/AmbianceZone.h"
#include "game/facility/testing/Doors.h"
#include "game/session/WorldSeed.h"
#include "game/tunnel/TunnelTerrain.h"

#include <algorithm>
#include <chrono>
#include <doctest/doctest.h>
#include <map>
#include <pthread.h>
#include <queue>
#include <set>

namespace {

struct Studio {
    Peer peer{{.name = "content"}};
    Peer::Scope scope{peer};
    Studio() { WorldSeed::Set(1, false); }
    std::string errors;
    LogListener listener{[this](LogLevel level, std::string_view line) {
        if (level != LogLevel::Info) errors += std::string(line) + "\n";
    }};
};

// Where a player can get to on foot: over steps of 0.3 m, with room for a body 0.6 m wide and 1.8 m high
class Walk {
public:
    explicit Walk(Vector3 start) {
        Enter(start, start.y);
        while (!_next.empty()) {
            Vector3 at = _next.front();
            _next.pop();
            for (Vector3 way :
                 {Vector3(Step, 0, 0), Vector3(-Step, 0, 0), Vector3(0, 0, Step), Vector3(0, 0, -Step)})
                Enter(at + way, at.y);
        }
    }

    bool Reaches(Vector3 place, float within) const {
        for (auto [x, y, z] : _known)
            if (Distance(Vector3(float(x) * Step, float(y) * Level, float(z) * Step), place) < within)
                return true;
        return false;
    }
    std::vector<Vector3> Places() const {
        std::vector<Vector3> places;
        for (auto [x, y, z] : _known) places.emplace_back(float(x) * Step, float(y) * Level, float(z) * Step);
        return places;
    }

private:
    static constexpr float Step = 0.25f, Level = 0.25f, Climb = 0.3f, Radius = 0.3f, Height = 1.8f;

    void Enter(Vector3 at, float from) {
        RaycastHit floor;
        if (!Physics::Raycast({at.x, from + Climb + 0.01f, at.z}, {0, -1, 0}, floor, 2 * Climb + 0.02f,
                              Physics::UsualLayers, Physics::Triggers::Ignore))
            return;
        at.y = floor.point.y;
        std::tuple key(RoundToInt(at.x / Step), RoundToInt(at.y / Level), RoundToInt(at.z / Step));
        if (_known.count(key)) return;
        Vector3 feet = at + Vector3(0, Climb + Radius + 0.02f, 0), head = at + Vector3(0, Height - Radius, 0);
        if (Physics::CheckCapsule(feet, head, Radius, Physics::UsualLayers, Physics::Triggers::Ignore))
            return;
        _known.insert(key);
        _next.push(at);
    }

    std::set<std::tuple<int, int, int>> _known;
    std::queue<Vector3> _next;
};
}

TEST_CASE("all scenes, templates, meshes and materials load") {
    Studio studio;
    for (const std::string& path : Assets::List("Materials")) CHECK_NOTHROW(Assets::Load<Material>(path));
    for (const std::string& path : Assets::List("Meshes")) {
        INFO(path);
        auto mesh = Assets::Load<Mesh>(path);
        CHECK(!mesh->indices.empty());
        for (const SubMesh& part : mesh->subMeshes)
            if (!part.material.empty()) CHECK_MESSAGE(Assets::Load<Material>(part.material), part.material);
    }
    for (const std::string& path : Assets::List("Prefabs")) CHECK_NOTHROW(Assets::LoadTemplate(path));
    for (const std::string& path : Assets::List("Scenes")) {
        CHECK_NOTHROW(Scenes::Load(path.substr(path.find('/') + 1)));
        studio.peer.Frame(0.02);

        size_t triangles = 0;
        for (const Renderer* renderer : GameObject::FindAll<Renderer>())
            if (renderer->GetMesh()) triangles += renderer->GetMesh()->indices.size() / 3;
        INFO(path << " has " << triangles << " triangles: too many for computers without a graphics card");
        CHECK(triangles < 400'000);
    }
    CHECK(studio.errors == "");
}

TEST_CASE("the crew can reach every room, seat and machine on foot") {
    Studio studio;
    Scenes::Load("Facility");
    studio.peer.Frame(0.02);

    // Every place where somebody is supposed to stand, found by the names that templates use for them
    std::vector<Transform*> places;
    auto collect = [&](auto& self, Transform& transform) -> void {
        const std::string& name = transform.gameObject.name;
        if (name == "SpawnPoint" || name == "ExitPoint" || name == "ChickenStandPoint")
            places.push_back(&transform);
        for (Transform* child : transform.Children()) self(self, *child);
    };
    for (Transform* root : Scenes::Active().Roots()) collect(collect, *root);
    REQUIRE(places.size() > 20);

    TunnelTerrain::Instance()->gameObject.SetActive(false); // as if somebody had dug it free
    TakeDoorsOut();
    for (const NavigationArea* area : GameObject::FindAll<NavigationArea>()) {
        if (area->gameObject.name != "OpenLeaf") continue;
        constexpr float Leaf = 0.4f; // of the area, in each direction from its middle
        const Transform& leaf = area->transform;
        Collider* found[1];
        if (Physics::OverlapBox(leaf.ToWorldPoint(area->center), Leaf * area->size, leaf.Rotation(), found,
                                Physics::UsualLayers, Physics::Triggers::Ignore))
            FAIL_CHECK(leaf.Parent()->gameObject.name, ": a door opens into ", found[0]->gameObject.name);
    }
    Walk walk(places[0]->Position());
    for (Transform* place : places) {
        INFO(place->Root().gameObject.name << "/" << place->gameObject.name);
        CHECK(walk.Reaches(place->Position(), 0.5f));
    }
    struct {
        std::string name;
        Vector3 place;
    } others[] = {{"the pit", {0, -1.5f, -8}},           {"the gallery", {16.7f, 6, 0}},
                  {"the vault", {14.3f, 0, -26}},        {"a cart bay", {-28, 0, -3}},
                  {"the depot", {-12.6f, 0, 24}},        {"the plant room", {13, 0, 21}},
                  {"the tunnel's end", {-33.7f, 0, 29}}, {"the shop", {-14.3f, 0, -24}},
                  {"the arcade", {25, 0, -12}}};
    for (auto& [name, place] : others) CHECK_MESSAGE(walk.Reaches(place, 0.6f), name);
    CHECK(!walk.Reaches({0, 0, 40}, 3)); // outside, while the gate is intact

    std::vector<AmbianceZone*> areas = GameObject::FindAll<AmbianceZone>();
    for (Vector3 place : walk.Places()) {
        Vector3 ear = place + Vector3(0, 1.6f, 0);
        if (std::ranges::any_of(areas, [&](AmbianceZone* area) { return area->Contains(ear); })) continue;
        FAIL_CHECK("no area in content/Facility/Areas.json holds ", place.x, ", ", place.y, ", ", place.z,
                   ": nothing is heard there");
        break;
    }
}

TEST_CASE("a robot finds its way from the garage to the break room") {
    Studio studio;
    Scenes::Load("Facility");
    TakeDoorsOut();
    auto start = std::chrono::steady_clock::now();
    studio.peer.Frame(0.02);
    MESSAGE("the first frame, with the navigation mesh, took ",
            std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count(), " s");
    auto& robot = GameObject::Create("robot").Add<NavigationAgent>();
    Vector3 garage(-28, 0, -3), breakRoom(25, 0, -2);
    REQUIRE(robot.Warp(garage));
    REQUIRE(robot.SetDestination(breakRoom));
    studio.peer.Frame(0.02);
    CHECK(robot.PathStatus() == NavigationPath::Complete);
    for (int i = 0; i < 3000 && robot.HasPath(); ++i) studio.peer.Frame(0.02);
    CHECK(Distance(robot.transform.Position(), breakRoom) < 0.5f);
}

// Even from narrow corners, and around corners that they would like to cut
TEST_CASE("robots find their way home from everywhere around the egg") {
    Studio studio;
    Scenes::Load("Facility");
    TakeDoorsOut();
    studio.peer.Frame(0.02);
    Vector3 home(-25.2f, 0, 7.2f);
    std::map<NavigationAgent*, Vector3> robots;
    for (float height : {-1.5f, 0.0f})
        for (float x = -17; x < 17; x += 0.75f)
            for (float z = -17; z < 17; z += 0.75f) {
                std::optional<Vector3> start = Navigation::Sample({x, height, z}, 0.3f);
                NavigationPath path;
                if (!start || !Navigation::FindPath(*start, home, NavigationMesh::AllAreas, path)) continue;
                auto& robot = GameObject::Create("robot").Add<NavigationAgent>();
                robot.Warp(*start);
                robot.SetDestination(home);
                robots[&robot] = *start;
            }
    REQUIRE(robots.size() > 1000);
    for (int i = 0; i < 700; ++i) studio.peer.Frame(0.05);
    std::string lost;
    for (auto [robot, start] : robots)
        if (Distance(robot->transform.Position(), home) > 1)
            lost += fmt::format("{}, {}, {}\n", start.x, start.y, start.z);
    CHECK(lost == "");
}

// SDL records in a thread with a stack this small, which must also hold all thread_local data.
TEST_CASE("a thread for the microphone can start in this program") {
    pthread_attr_t small;
    pthread_attr_init(&small);
    REQUIRE(pthread_attr_setstacksize(&small, 64 * 1024) == 0);
    pthread_t thread;
    REQUIRE(pthread_create(
                &thread, &small, [](void*) -> void* { return nullptr; }, nullptr) == 0);
    pthread_join(thread, nullptr);
}
