#include "engine/math/Quaternion.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/EggShellSync.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/EggTerrainSync.h"

#include <doctest/doctest.h>

TEST_CASE("pieces mined in a gallery behind whole shell find their way to the hole") {
    constexpr Vector3 Entry{0, -0.1f, -1}; // just below the equator
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.BeginShift();
    host.Stand({-30, 0, 5}, {-26, 1.6f, 5});
    auto& sync = *host.Do([] { return GameObject::Find<EggTerrainSync>(); });
    auto& shell = *host.Do([] { return GameObject::Find<EggShellManager>(); });
    auto& shellSync = *host.Do([] { return GameObject::Find<EggShellSync>(); });
    auto& egg = *host.Do([] { return GameObject::Find<EggMeshGenerator>(); });

    std::vector<int> ids;
    for (int pass = 0; pass < 8; ++pass) { // a hole as wide as a door, in small pieces
        host.Do([&] {
            shell.CollectActiveChunkIds(ids);
            for (int id : ids) {
                const EggShellChunk& chunk = *shell.ActiveChunk(id);
                Vector3 middle = sync.transform.ToLocalPoint(chunk.WorldCenter());
                float size = Sqrt(chunk.ApproximateArea()), reach = size > 1.2f ? 0.8f + size / 2 : 0.8f;
                if (Distance(middle, egg.GetOuterPoint(Entry)) < reach)
                    shellSync.ServerSplitChunkSilent(id, size > 1.2f ? 0.1f : 100);
            }
        });
        crew.Run(0.3);
    }
    host.Do([&] {
        shell.CollectPeelableChunkIds(ids);
        for (int id : ids) shellSync.RequestPeelChunk(id, nullptr);
    });
    crew.Run(3);

    auto dig = [&](float turn, float depth) {
        constexpr uint8_t AllKinds = 255; // a hard lump left standing would block the gallery
        for (float up : {-0.07f, 0.07f}) {
            host.Do([&] {
                Vector3 way = Quaternion::Euler(0, turn, 0) * (Entry + Vector3{0, up, 0});
                Vector3 place = egg.GetOuterPoint(way) * (1 - depth / 5);
                sync.RequestDig(sync.transform.ToWorldPoint(place), 1, 0.6f, {}, AllKinds);
            });
            crew.Run(0.4);
        }
    };
    for (float depth : {0.3f, 0.6f, 0.9f, 1.2f})
        for (float turn : {-5, 5}) dig(turn, depth); // no narrower than the hole
    for (float turn = 5; turn <= 45; turn += 5)
        for (float depth : {0.8f, 1.2f}) dig(turn, depth);
    crew.Run(30);
    int all = 0, stuck = 0;
    host.Do([&] {
        constexpr float Near = 1.5f; // some can jam in the hole, where everybody sees and reaches them
        const Vector3 hole = sync.transform.ToWorldPoint(egg.GetOuterPoint(Entry));
        for (ResourcePickup* piece : GameObject::FindAll<ResourcePickup>()) {
            const Vector3 place = piece->transform.Position();
            ++all;
            stuck += EggTerrainSync::Drain()->IsInsideEggShape(place) && Distance(place, hole) > Near;
        }
    });
    CHECK(all > 20);
    CHECK(stuck * 8 <= all);
}
