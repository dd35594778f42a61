// The egg's flesh in a session: all peers have the same, whatever happens to it and whoever joins when.
#include "game/terrain/EggTerrainSync.h"

#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/facility/QuartersRoom.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/session/testing/SessionCrew.h"
#include "game/settings/DebugConsole.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/TerrainTypeRegistry.h"
#include "game/terrain/testing/EggContent.h"

#include <doctest/doctest.h>
#include <fstream>
#include <limits>

namespace {

EggTerrain& TerrainOf(SessionMember& member) {
    return member.Do([] { return std::ref(*GameObject::Find<EggTerrain>()); });
}
EggTerrainSync& SyncOf(SessionMember& member) {
    return member.Do([] { return std::ref(*GameObject::Find<EggTerrainSync>()); });
}
bool IsReady(SessionMember& member) {
    return member.Do([] {
        auto* terrain = GameObject::Find<EggTerrain>();
        auto* sync = GameObject::Find<EggTerrainSync>();
        return terrain && terrain->IsInitialized() && sync->ClientReplayDone();
    });
}
void DigAtRandom(SessionMember& member, Random& random) {
    member.Do([&] {
        auto& sync = *GameObject::Find<EggTerrainSync>();
        Vector3 normal = random.OnSphere();
        Vector3 local =
            GameObject::Find<EggMeshGenerator>()->GetOuterPoint(normal) * random.Float(0.3f, 0.95f);
        sync.RequestDig(sync.transform.ToWorldPoint(local), random.Float(0.3f, 1), random.Float(0.2f, 0.6f),
                        normal, uint8_t(random.Int(0, 4) ? 255 : random.Int(0, 256)));
    });
}
EggTerrainSnapshot SnapshotOf(SessionMember& member) {
    return member.Do([] { return GameObject::Find<EggTerrain>()->CaptureSnapshot(); });
}
void CheckSame(SessionCrew& crew) {
    const TerrainField& host = TerrainOf(crew.Host()).Field();
    EggTerrainSnapshot snapshot = SnapshotOf(crew.Host());
    for (size_t i = 0; i < crew.Size(); ++i) {
        CHECK(TerrainOf(crew[i]).Field().density == host.density);
        CHECK(TerrainOf(crew[i]).Field().types == host.types);
        CHECK(SnapshotOf(crew[i]).chunkIndices == snapshot.chunkIndices);
        int mismatches = 0;
        crew[i].Do([&] { GameObject::Find<EggTerrain>()->AuditChunkMeshes(mismatches); });
        CHECK(mismatches == 0);
    }
}

// What else happens to the egg while the crew digs, always on the host
class Happenings {
public:
    Happenings(SessionMember& host, Random& random) : _host(host), _random(random) {}

    void Next() {
        _host.Do([&] {
            EggTerrain& terrain = *GameObject::Find<EggTerrain>();
            EggTerrainSync& sync = *GameObject::Find<EggTerrainSync>();
            auto start = [&](Routine routine) { sync.StartRoutine(std::move(routine)); };
            Vector3 local = _random.OnSphere() * _random.Float(2, 6),
                    place = sync.transform.ToWorldPoint(local);
            switch (_random.Int(0, 9)) {
            case 0: return start(sync.ServerHealAt(place, 3, 0.8f, true, true, 2, 0));
            case 1: return start(sync.ServerHealAt(place, 3, 0, false, false, 1, 0.4f));
            case 2: return start(sync.ServerHealOvernight());
            case 3: return start(sync.ServerHealTick(0.1f, false));
            case 4: return sync.ServerExplode(place, 1, 1.5f, 0, {}, 0);
            case 5: return sync.ServerCarve({{CarvePrimitiveType::Capsule, local, {}, {0.4f, 2, 0}}}, 1);
            case 6: return sync.RequestTerraform(place, -1, 1, 255);
            case 7: _saved = terrain.CaptureSnapshot(); return;
            case 8: return start(Load(terrain, sync));
            }
        });
    }

private:
    // As when the host loads an older state of the world
    Routine Load(EggTerrain& terrain, EggTerrainSync& sync) {
        sync.BroadcastReset();
        co_await terrain.RestoreSnapshotAsync(_saved, {});
        sync.BeginClientReplayTracking(NetworkServer::Connections());
        for (Connection* client : NetworkServer::Connections()) sync.SyncToClient(*client);
    }

    SessionMember& _host;
    Random& _random;
    EggTerrainSnapshot _saved;
};
}

// Three players dig for half a shift while a fourth comes and goes, and the egg heals and is reloaded.
static void ShareTheEgg(uint32_t seed, int digsBefore) {
    TestContent content = OnlyTheEgg();
    Link badLine{.delay = 0.12, .jitter = 0.04, .loss = 0.05};
    SessionCrew crew(1, content.path);
    crew.frameSeconds = 0.05; // many frames cost time, and wouldn't reveal more
    auto allReady = [&] {
        for (size_t i = 0; i < crew.Size(); ++i)
            if (!IsReady(crew[i])) return false;
        return true;
    };
    crew.RunUntil(allReady, 60);
    crew.Host().Do([] { DebugConsole::CheatsUnlocked() = true; }); // nobody has to go there
    Random random(seed);
    for (int i = 0; i < digsBefore; ++i) {
        DigAtRandom(crew.Host(), random);
        if (i % 10 == 9) crew.Frame();
    }
    crew.Join(badLine);
    crew.Join(badLine);
    crew.RunUntil(allReady, 60);

    Happenings happenings(crew.Host(), random);
    SessionMember* guest = nullptr;
    for (int second = 0; second < 150; ++second) {
        for (int i = 0; i < 3; ++i) DigAtRandom(crew[size_t(i)], random);
        if (random.Int(0, 5) < 2) happenings.Next();
        if (random.Int(0, 10) == 0) {
            if (guest)
                crew.Leave(*guest), guest = nullptr;
            else
                guest = &crew.Join(badLine);
        }
        crew.Run(1);
        if (second % 30 < 29) continue;
        CAPTURE(second);
        crew.RunUntil(allReady, 30);
        crew.Run(3);
        CheckSame(crew);
    }
}

TEST_CASE("a crew shares a whole egg" * doctest::test_suite("whole")) { ShareTheEgg(11, 0); }
TEST_CASE("a crew shares an egg that was dug for minutes" * doctest::test_suite("dug")) {
    ShareTheEgg(12, 500);
}

TEST_CASE("the server digs no more than a tool can, and fills only for developers") {
    TestContent content = OnlyTheEgg();
    SessionCrew crew(1, content.path);
    crew.Join();
    crew.RunUntil([&] { return IsReady(crew.Host()) && IsReady(crew[1]); }, 60);
    const TerrainField& field = TerrainOf(crew.Host()).Field();
    auto solid = [&] {
        size_t count = 0;
        for (size_t i = 0; i < field.SampleCount(); ++i) count += field.IsSolid(i);
        return count;
    };
    auto ask = [&](auto&& request) {
        size_t before = solid();
        crew[1].Do([&] { request(SyncOf(crew[1]), SyncOf(crew[1]).transform.ToWorldPoint({3.8f, 0, 0})); });
        crew.Run(0.5);
        return int(solid()) - int(before);
    };

    auto fill = [](auto& sync, Vector3 place) { sync.RequestTerraform(place, -1, 1, 255); };
    CHECK(ask(fill) == 0);
    crew.Host().Do([] { DebugConsole::CheatsUnlocked() = true; });
    CHECK(ask(fill) > 0);

    float ball = 4.0f / 3 * Pi * 0.6f * 0.6f * 0.6f / TerrainOf(crew.Host()).VoxelVolume();
    int huge = ask([](auto& sync, Vector3 place) { sync.RequestDig(place, 1000, 1000, {1, 0, 0}, 255); });
    CHECK(huge < 0);
    CHECK(float(-huge) < ball * 1.3f);
    CHECK(ask([](auto& sync, Vector3 place) { sync.RequestDig(place, -1, 0.5f, {1, 0, 0}, 255); }) == 0);
    CHECK(ask([](auto& sync, Vector3 place) { sync.RequestDig(place, 1, -0.5f, {1, 0, 0}, 255); }) == 0);
    float nan = std::numeric_limits<float>::quiet_NaN();
    CHECK(ask([&](auto& sync, Vector3) { sync.RequestDig({nan, nan, nan}, 1, 0.5f, {1, 0, 0}, 255); }) == 0);
    CHECK(ask([&](auto& sync, Vector3) { sync.RequestDig({1e30f, 0, 0}, 1, 0.5f, {1, 0, 0}, 255); }) == 0);

    CheckSame(crew);

    // Fills and digs at the same moment keep their order on all peers.
    crew.Host().Do([&] {
        EggTerrainSync& sync = SyncOf(crew.Host());
        Vector3 place = sync.transform.ToWorldPoint({0, 0, 3.8f});
        sync.RequestTerraform(place, -1, 1, 255);
        sync.RequestDig(place, 1, 0.7f, {1, 0, 0}, 255);
    });
    crew.Run(0.5);
    CheckSame(crew);
}

TEST_CASE("from the end of a shaft, the way out leads along it") {
    TestContent content = OnlyTheEgg();
    SessionCrew crew(1, content.path);
    crew.RunUntil([&] { return IsReady(crew.Host()); }, 60);
    crew.Host().Do([&] {
        EggTerrainSync& sync = SyncOf(crew.Host());
        for (float x = 5; x > 2.8f; x -= 0.3f)
            sync.RequestDig(sync.transform.ToWorldPoint({x, 0, 0}), 1, 0.6f, {1, 0, 0}, 255);
    });
    crew.Run(5);
    crew.Host().Do([&] {
        Vector3 centre = SyncOf(crew.Host()).transform.Position(), way;
        int cells;
        EggDrainField* drain = EggTerrainSync::Drain();
        REQUIRE(drain);
        REQUIRE(drain->TryGetDrainDirection(centre + Vector3{2.9f, 0, 0}, way, cells));
        CHECK(way.x > 0.8f);
        CHECK(cells >= 5);
        CHECK(!drain->TryGetDrainDirection(centre, way)); // the heart is closed
        CHECK(drain->DescribeSample(centre) == "cell and neighbours unreachable");
        CHECK(!drain->TryGetDrainDirection(centre + Vector3{5.2f, 0, 0}, way)); // already out
        CHECK(drain->IsInsideEggShape(centre));
        CHECK(!drain->IsInsideEgg(centre + Vector3{5.5f, 0, 0}, 0));
        CHECK(drain->IsInsideEgg(centre + Vector3{5.5f, 0, 0}, 1));
    });
}

TEST_CASE("overnight the egg heals, but not over players inside it") {
    TestContent content = OnlyTheEgg();
    SessionCrew crew(1, content.path);
    crew.Join({.delay = 0.05});
    crew.RunUntil([&] { return IsReady(crew.Host()) && IsReady(crew[1]); }, 60);
    EggTerrainSync& sync = SyncOf(crew.Host());
    Vector3 shelter = crew.Host().Do([&] { return sync.transform.ToWorldPoint({0, 0, 4.2f}); });
    auto isSolid = [&](Vector3 point) {
        const EggTerrain& terrain = TerrainOf(crew.Host());
        return terrain.IsSolidAt(point, terrain.Field().density, terrain.TextureSize());
    };
    crew.Host().Do([&] {
        for (float z : {4.2f, 4.8f}) // not as deep as the plating, which stays broken
            for (float x : {-1.0f, 0.0f, 1.0f})
                sync.ServerExplode(sync.transform.ToWorldPoint({x, 0, z}), 1, 1.1f, 0, {}, 0);
        GameManager::GetAllPlayerCharacters()[0]->transform.SetPosition(shelter - Vector3::Up() * 0.9f);
    });
    CHECK(!isSolid(shelter));
    for (int night = 0; night < 20; ++night) {
        crew.Host().Do([&] { sync.StartRoutine(sync.ServerHealOvernight()); });
        crew.Run(1);
    }
    CHECK(!isSolid(shelter));
    CHECK(isSolid(shelter + Vector3{1.6f, 0, 0}));
    CheckSame(crew);

    crew.Host().Do([&] { sync.StartRoutine(sync.ServerHealAt(shelter, 4, 1, true, false, 0, 0)); });
    crew.Run(2);
    CHECK(isSolid(shelter));
    CHECK(!SnapshotOf(crew.Host()).HasContent()); // everything is whole again
    CheckSame(crew);
}

TEST_CASE("limp players whom the flesh has closed over are rescued, and get up") {
    PlayerCrew crew(1);
    crew.AwaitWorlds();
    PlayingMember& host = crew.Host();
    host.Do([&] { host.Body()->ServerRagdoll(60); });
    crew.Run(1);
    host.Do([&] {
        EggTerrainSync& egg = *GameObject::Find<EggTerrainSync>();
        host.Body()->ServerTeleport(egg.transform.ToWorldPoint({0, -1, 4.2f}), {});
        egg.StartRoutine(egg.ServerSweepBuriedPlayers());
    });
    crew.Run(3);
    CHECK(host.Do([&] { return QuartersRoom::IsInAnyQuarters(host.Body()->WorldPosition()); }));
    CHECK_FALSE(host.Do([&] { return host.Body()->IsRagdolled(); }));
}

TEST_CASE("a joiner that cannot restore the egg leaves, and is told why") {
    TestContent content = OnlyTheEgg();
    SessionCrew crew(1, content.path);
    crew.RunUntil([&] { return IsReady(crew.Host()); }, 60);
    Random random(8);
    DigAtRandom(crew.Host(), random);

    // Its egg is divided into other chunks.
    std::string file = content.path + "/Scenes/Facility.json", scene = Json::Load(file).Dump();
    size_t points = scene.find("\"numPointsPerAxis\":12");
    REQUIRE(points != std::string::npos);
    std::ofstream(file) << scene.replace(points, 21, "\"numPointsPerAxis\":10");
    SessionMember& joiner = crew.Join();
    crew.RunUntil([&] { return !joiner.Error().empty(); }, 30);
    CHECK(joiner.Error() == "Error_SyncFailed");
    crew.RunUntil([&] { return crew.Host().Do([] { return NetworkServer::Connections().size(); }) == 1; }, 5);
}
