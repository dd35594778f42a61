// A crew of two at an egg that has been worked on: it has holes all around, without shell, and deep enough for
// creatures to live in
#pragma once

#include "game/events/EventDirector.h"
#include "game/player/testing/TakePicture.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/EggShellSync.h"
#include "game/shell/PeeledChunk.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"

#include <doctest/doctest.h>

struct DugEgg {
    static constexpr Vector3 Middle{0, 6.5f, 0};
    static constexpr int Holes = 9;
    static constexpr Link BadLine{.delay = 0.08, .loss = 0.05};

    PlayerCrew crew{1};
    PlayingMember &host = crew.Host(), &guest = crew.Join(BadLine);

    DugEgg() {
        crew.frameSeconds = 0.04;
        crew.BeginShift();
        Peel(crew, [](Vector3 centre) { return centre.y < 9; }); // all but the cap
        for (int i = 0; i < Holes; ++i)
            host.Do([&] { Dig(Quaternion::Euler(i % 2 ? 28 : 8, 40.0f * float(i), 0).Forward()); });
        host.Stand({-30, 0, 5}, {-26, 1.6f, 5});
        guest.Stand({-30, 0, 3}, {-26, 1.6f, 3});
        crew.Run(1);
    }
    // Carries away the pieces of shell that `isTaken` picks by their centre.
    static void Peel(PlayerCrew& crew, const std::function<bool(Vector3 centre)>& isTaken) {
        PlayingMember& host = crew.Host();
        auto& shell = *host.Do([] { return GameObject::Find<EggShellManager>(); });
        auto& sync = *host.Do([] { return GameObject::Find<EggShellSync>(); });
        std::vector<int> chunks;
        host.Do([&] {
            shell.CollectActiveChunkIds(chunks);
            for (int chunk : chunks)
                if (Vector3 centre; shell.TryGetChunkWorldCenter(chunk, centre) && isTaken(centre))
                    sync.RequestHitChunk(chunk, 100);
        });
        crew.Run(0.1);
        host.Do([&] {
            shell.CollectPeelableChunkIds(chunks);
            for (int chunk : chunks) sync.RequestPeelChunk(chunk, nullptr);
        });
        crew.Run(0.1);
        host.Do([] {
            for (PeeledChunk* chunk : GameObject::FindAll<PeeledChunk>()) Destroy(chunk->gameObject);
        });
    }
    static void Dig(Vector3 way) {
        auto& egg = *GameObject::Find<EggTerrain>();
        float surface = 0;
        while (egg.DistanceOutsideEgg(way * surface) < 0) surface += 0.1f;
        GameObject::Find<EggTerrainSync>()->ServerCarve(
            {CarvePrimitive::Sphere(way * (surface - 0.9f), 1.3f)}, 1);
    }
    // As soon as there are pockets
    template <class Event>
    Event& Begin() {
        auto& event = *host.Do([] { return GameObject::Find<Event>(); });
        crew.RunUntil([&] { return host.Do([&] { return event.ServerCanRun(); }); }, 10);
        REQUIRE(host.Do([&] { return EventDirector::Instance()->ServerDebugRunExclusive(event); }));
        crew.RunUntil([&] { return guest.Do([] { return GameObject::Find<Event>()->IsRunning(); }); }, 30);
        return event;
    }
};
