// The egg's flesh in a session: all peers have the same, whatever happens to it and whoever comes when.
#include "game/terrain/EggTerrainSync.h"

#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "game/devtools/DebugConsole.h"
#include "game/session/MyNetworkManager.h"
#include "game/session/testing/SessionCrew.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/TerrainTypeRegistry.h"
#include "game/terrain/testing/EggContent.h"

#include <doctest/doctest.h>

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
}

TEST_CASE("three dig for five minutes over bad lines while a fourth comes, goes and comes again") {
    TestContent content = OnlyTheEgg();
    Link badLine{.delay = 0.12, .jitter = 0.04, .loss = 0.05};
    SessionCrew crew(1, content.path);
    crew.Join(badLine);
    crew.Join(badLine);
    crew.RunUntil([&] { return IsReady(crew.Host()) && IsReady(crew[1]) && IsReady(crew[2]); }, 60);

    Random random(11);
    SessionMember* guest = nullptr;
    for (int second = 0; second < 300; ++second) {
        for (int i = 0; i < 3; ++i) DigAtRandom(crew[size_t(i)], random);
        if (second % 90 == 20) guest = &crew.Join(badLine);
        if (second % 90 == 70) crew.Drop(*guest), guest = nullptr;
        if (second % 50 == 40) {
            crew.Host().Do([&] {
                auto& sync = *GameObject::Find<EggTerrainSync>();
                Vector3 place = sync.transform.ToWorldPoint(random.OnSphere() * 4);
                if (second % 100 == 40)
                    sync.StartRoutine(sync.ServerHealAt(place, 3, 0.8f, true, true, 2, 0));
                else
                    sync.StartRoutine(sync.ServerHealAt(place, 3, 0, false, false, 1, 0.4f));
            });
        }
        crew.Run(1);
    }
    REQUIRE(guest);
    crew.RunUntil([&] { return IsReady(*guest); }, 30);
    crew.Run(3);
    CHECK(SnapshotOf(crew.Host()).chunkIndices.size() > 60);
    CheckSame(crew);

    // A night later most of it is whole again, everywhere.
    crew.Host().Do([&] { SyncOf(crew.Host()).StartRoutine(SyncOf(crew.Host()).ServerHealOvernight()); });
    crew.Run(5);
    CheckSame(crew);
}
