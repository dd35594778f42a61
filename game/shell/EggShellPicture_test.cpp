// What players see of the shell. EGGSHIFT_PICTURES=FOLDER keeps the pictures there.
#include "engine/geometry/Mesh.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Scene.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/Picture.h"
#include "game/session/WorldSeed.h"
#include "game/shell/EggShellChunk.h"
#include "game/shell/EggShellManager.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/EggTerrainChunk.h"
#include "game/terrain/testing/EggFacility.h"

#include <doctest/doctest.h>

TEST_CASE("players can tell whole, loose, open and scarred shell apart") {
    Peer peer({});
    Peer::Scope scope(peer);
    WorldSeed::Set(0, true);
    Scenes::Load("Facility");
    auto& terrain = *GameObject::Find<EggTerrain>();
    auto& shell = *GameObject::Find<EggShellManager>();
    auto settle = [&] {
        do peer.Frame(0.02);
        while (!terrain.IsInitialized() || !shell.IsInitialized() || shell.MeshesSettling());
        peer.Frame(0.02);
    };
    settle();
    shell.SuppressEffects = true; // dust would hide it

    constexpr int Size = 640;
    auto& eye = GameObject::Create("Eye").Add<Viewpoint>();
    eye.transform.SetPosition({0, 7.2f, -11});
    eye.transform.LookAt({0, 6.8f, 0});
    eye.fieldOfView = 50;
    auto takePicture = [&](const std::string& name) {
        Image picture = RenderPicture(eye, Size, Size);
        if (const char* folder = getenv("EGGSHIFT_PICTURES"))
            SavePng(picture, std::string(folder) + "/shell-" + name + ".png");
        return picture;
    };
    auto nearest = [&](Vector3 local) {
        std::vector<int> ids;
        shell.CollectActiveChunkIds(ids);
        Vector3 place = shell.transform.ToWorldPoint(local);
        return *std::min_element(ids.begin(), ids.end(), [&](int a, int b) {
            return Distance(shell.ActiveChunk(a)->WorldCenter(), place) <
                   Distance(shell.ActiveChunk(b)->WorldCenter(), place);
        });
    };
    auto hit = [&](Vector3 local, float threshold) {
        int id = nearest(local);
        shell.NetworkRequestSplit(id, threshold);
        settle();
        return id;
    };
    // The mean colour around a point of the shell.
    auto colorAt = [&](const Image& picture, Vector3 local) {
        Vector3 seen = eye.transform.ToLocalPoint(shell.transform.ToWorldPoint(local));
        float scale = Size / 2 / (Tan(eye.fieldOfView / 2 * DegToRad) * seen.z);
        Vector3 sum;
        for (int i = -5; i <= 5; ++i) {
            for (int j = -5; j <= 5; ++j) {
                const uint8_t* pixel =
                    picture.At(int(Size / 2 + seen.x * scale) + i, int(Size / 2 + seen.y * scale) + j);
                sum += {float(pixel[0]), float(pixel[1]), float(pixel[2])};
            }
        }
        return sum / 121;
    };
    constexpr Vector3 Left{-1.6f, 1, -4.6f}, Right{1.6f, 1, -4.6f}, Low{0, -2, -4.9f};

    Image whole = takePicture("whole");
    for (Vector3 place : {Left, Right, Low, Left, Right}) hit(place, 0);
    Image split = takePicture("split");

    // Parts of the shell that face away aren't drawn, and the picture is the same without them.
    auto forEachBucket = [&](auto&& use) {
        for (int i = 0; i < ShellBuckets::BucketCount; ++i) use(*shell.Buckets().GetBucketRenderer(i));
    };
    Vector3 usual = eye.transform.Position();
    for (Vector3 place : {Vector3{7, 12, -3}, Vector3{0, 1, 8}, Vector3{-16, 4, 4}}) {
        eye.transform.SetPosition(place);
        eye.transform.LookAt({0, 6.8f, 0});
        Image quick = takePicture("quick");
        std::vector<std::vector<Plane>> fronts;
        forEachBucket([&](MeshRenderer& bucket) { fronts.push_back(std::exchange(bucket.fronts, {})); });
        CHECK(takePicture("full").pixels == quick.pixels);
        size_t next = 0;
        forEachBucket([&](MeshRenderer& bucket) { bucket.fronts = std::move(fronts[next++]); });
    }
    eye.transform.SetPosition(usual);
    eye.transform.LookAt({0, 6.8f, 0});

    hit(Left, 100);
    int loose = hit(Right, 100);
    Image released = takePicture("released");
    CHECK(Distance(colorAt(released, Right), colorAt(split, Right)) > 25);

    while (!shell.AddPeelProgress(loose, 3)) settle();
    Destroy(shell.PeelChunk(loose).object);
    settle();
    Image open = takePicture("open");
    CHECK(Distance(colorAt(open, Right), colorAt(released, Right)) > 25);
    CHECK(Distance(colorAt(open, Right), colorAt(split, Right)) > 25);

    // Players who dig behind the shell see its inner skin, which isn't drawn anywhere else.
    auto innerSkin = [&] {
        size_t count = 0;
        forEachBucket([&](MeshRenderer& bucket) {
            for (Color color : bucket.mesh->colors) count += color.b > 0;
        });
        return count;
    };
    CHECK(innerSkin() == 0);
    terrain.ApplyShapeCarve({CarvePrimitive::Sphere({0, 0, 4}, 1)}, 1);
    settle();
    CHECK(innerSkin() > 10);
    CHECK(innerSkin() < 2000);

    shell.StartRoutine(shell.HealAsync({}, 1, {}, 4));
    while (shell.IsReplaying()) peer.Frame(0.02);
    settle();
    Image scarred = takePicture("scarred");
    CHECK(Distance(colorAt(scarred, Right), colorAt(whole, Right)) > 25);
}

TEST_CASE("through a deep hole, players see the inside of the egg's far side, but not its outside") {
    EggFacility facility;
    Peer& peer = facility.peer;
    EggTerrain& terrain = facility.terrain;
    GameObject::FindByName("egg-shell")->SetActive(false);
    terrain.ApplyShapeCarve({CarvePrimitive::Sphere({0, 0, -3}, 2), CarvePrimitive::Sphere({0, 0, 0}, 2)}, 1);
    while (terrain.MeshesSettling()) peer.Frame(0.02);

    auto& eye = GameObject::Create("Eye").Add<Camera>();
    eye.gameObject.tag = "MainCamera";
    eye.transform.SetPosition(terrain.transform.ToWorldPoint({0, 0, -12}));
    peer.Frame(0.02);
    auto isSeen = [&](Vector3 place) {
        return std::ranges::any_of(terrain.Chunks(), [&](const auto& chunk) {
            return Bounds::Around(chunk->centre, chunk->size).Contains(place) && chunk->IsSeen();
        });
    };
    CHECK(isSeen({0, 0, 1.9f}));
    CHECK(!isSeen({0, 3, 4}));
}

namespace {
// Looks at flesh, and counts how much of it isn't drawn. Places are in the egg's space.
class Viewer {
public:
    explicit Viewer(EggFacility& facility)
        : _facility(facility), _eye(GameObject::Create("Eye").Add<Camera>()) {
        _eye.gameObject.tag = "MainCamera";
    }
    void Stand(Vector3 place) {
        _eye.transform.SetPosition(_facility.terrain.transform.ToWorldPoint(place));
        _facility.peer.Frame(0.02);
    }
    void Look(Vector3 place) {
        RaycastHit hit;
        Vector3 eye = _eye.transform.Position();
        Physics::Raycast(eye, _facility.terrain.transform.ToWorldPoint(place) - eye, hit, 50);
        if (!hit.collider || !hit.collider->gameObject.GetInParents<EggTerrain>()) return;
        ++seen;
        missing +=
            hit.collider->gameObject.Get<MeshRenderer>()->renderingLayers == EggTerrainChunk::UnseenLayer;
    }
    int seen = 0, missing = 0;

private:
    EggFacility& _facility;
    Camera& _eye;
};
}

TEST_CASE("players see the flesh behind every hole in the shell, wherever they stand") {
    EggFacility facility;
    Peer& peer = facility.peer;
    EggTerrain& terrain = facility.terrain;
    auto& shell = *GameObject::Find<EggShellManager>();
    while (!shell.IsInitialized()) peer.Frame(0.02);
    Random random(1);
    std::vector<int> ids;
    for (int round = 0; round < 2; ++round) {
        shell.CollectActiveChunkIds(ids);
        for (int id : ids) shell.NetworkRequestSplit(id, random.Int(0, 10) == 0 ? 100.0f : 0);
    }
    peer.Frame(0.02);
    shell.CollectPeelableChunkIds(ids);
    for (int id : ids) Destroy(shell.PeelChunk(id).object);
    for (int cave = 0; cave < 20; ++cave)
        terrain.ApplyTerraform(random.OnSphere() * Vector3{4.2f, 6, 4.2f}, 1, random.Float(0.5f, 1.5f));
    while (terrain.MeshesSettling() || shell.MeshesSettling()) peer.Frame(0.02);

    Viewer viewer(facility);
    for (int place = 0; place < 60; ++place) {
        viewer.Stand(shell.Egg()->GetOuterPoint(random.OnSphere()) * random.Float(1.2f, 3));
        for (int i = 0; i < 2000; ++i) viewer.Look(random.InSphere() * Vector3{4.5f, 6.3f, 4.5f});
    }
    CHECK(viewer.seen > 10000);
    CHECK(viewer.missing == 0);
}

TEST_CASE("players see a hollow egg's far side through a small hole right in front of them") {
    EggFacility facility;
    Peer& peer = facility.peer;
    EggTerrain& terrain = facility.terrain;
    auto& shell = *GameObject::Find<EggShellManager>();
    while (!shell.IsInitialized()) peer.Frame(0.02);
    terrain.ApplyShapeCarve({CarvePrimitive::Sphere({0, 2, 0}, 3.2f),
                             CarvePrimitive::Sphere({0, -2, 0}, 3.2f),
                             CarvePrimitive::Sphere({0, 0, -4}, 1.5f)},
                            1);
    std::vector<int> ids;
    const Vector3 front = shell.transform.ToWorldPoint({0, 0, -5});
    auto distance = [&](int id) { return Distance(shell.ActiveChunk(id)->WorldCenter(), front); };
    for (float threshold : {0.0f, 0.0f, 0.0f, 100.0f}) { // split three times, then loosened
        shell.CollectActiveChunkIds(ids);
        shell.NetworkRequestSplit(*std::ranges::min_element(ids, {}, distance), threshold);
        peer.Frame(0.02);
    }
    shell.CollectPeelableChunkIds(ids);
    GameObject& piece = *shell.PeelChunk(ids.back()).object;
    const Vector3 hole = terrain.transform.ToLocalPoint(piece.Get<EggShellChunk>()->WorldCenter());
    Destroy(piece);
    while (terrain.MeshesSettling() || shell.MeshesSettling()) peer.Frame(0.02);

    Viewer viewer(facility);
    Random random(1);
    for (int place = 0; place < 200; ++place) {
        viewer.Stand(hole +
                     Vector3{random.Float(-0.7f, 0.7f), random.Float(-0.7f, 0.7f), -random.Float(0.35f, 1)});
        for (int i = 0; i < 100; ++i) viewer.Look(hole + random.InSphere() * 0.2f);
    }
    CHECK(viewer.seen > 1000);
    CHECK(viewer.missing == 0);
}
