// The tunnels' earth in a session: everyone digs, and all peers have the same, including joiners and after loading
#include "game/tunnel/TunnelTerrain.h"

#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/player/GameManager.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/settings/DebugConsole.h"
#include "game/terrain/DugLayers.h"
#include "game/terrain/TerrainType.h"
#include "game/tunnel/TunnelDrainRoute.h"

#include <doctest/doctest.h>

namespace {

// Instance() is called inside Do, so it finds this member's own tunnel and not another peer's.
TunnelTerrain& TunnelOf(SessionMember& member) {
    return member.Do([]() -> TunnelTerrain& { return *TunnelTerrain::Instance(); });
}

// Negative density is earth, so this number falls as the tunnel is dug out.
int SolidSamples(SessionMember& member) {
    auto& density = TunnelOf(member).Field().density;
    return int(std::count_if(density.begin(), density.end(), [](int8_t value) { return value < 0; }));
}

// Somewhere in the first metres, where there is dirt
void DigAtRandom(SessionMember& member, Random& random) {
    member.Do([&] {
        Vector3 place{random.Float(-27, -23.8f), random.Float(0.2f, 2.5f), random.Float(11, 13)};
        TunnelTerrain::Instance()->RequestDig(place, random.Float(0.4f, 1), random.Float(0.2f, 0.6f),
                                              {1, 0, 0}, {});
    });
}
}

TEST_CASE("a crew digs into the tunnel; joiners, and players who load the world, find it as it is") {
    PlayerCrew crew(2);
    crew.RunUntil([&] { return crew[0].InWorld() && crew[1].InWorld(); }, 60);
    crew.BeginShift();
    crew.Host().Do([] { DebugConsole::CheatsUnlocked() = true; }); // nobody has to go there
    auto sameAsHost = [&](size_t i) {
        return TunnelOf(crew[i]).Field().density == TunnelOf(crew.Host()).Field().density;
    };
    // The peers have to agree before the first dig, or the later comparisons would prove nothing
    // about digging.
    CHECK(sameAsHost(1));
    // Kept until the end, where the tunnel has to have exactly this much earth again after a load
    // that doesn't fit.
    int whole = SolidSamples(crew.Host());
    CHECK(whole > 50000);
    // Untouched tunnels are left out of the save.
    CHECK(crew.Host().Do([] { return TunnelTerrain::CaptureSaveData()().tunnels.empty(); }));

    Random random(4);
    // Host and client take turns, 20 digs each, so both ways into ServerDig are used.
    for (int i = 0; i < 40; ++i) DigAtRandom(crew[size_t(i % 2)], random), crew.Run(0.05);
    SessionMember& joiner = crew.Join({.delay = 0.08, .loss = 0.03});
    // Digging goes on while the joiner connects over a slow, lossy line, so some digs come before
    // its snapshot and others after it. The loop makes at least 100 digs, and more if the joiner
    // isn't in the world yet.
    for (int i = 0; i < 100 || !joiner.InWorld(); ++i)
        DigAtRandom(crew[size_t(i % 2)], random), crew.Run(0.05);
    // Gives the last digs time to reach everyone before the fields are compared.
    crew.Run(1);
    CHECK(SolidSamples(crew.Host()) < whole - 2000);
    for (size_t i = 1; i < 3; ++i) CHECK(sameAsHost(i));
    crew.Host().Do([] { // it counts as work
        for (const PlayerController* player : GameManager::GetAllPlayerControllers()) {
            auto work = ShiftSummaryManager::Instance()->GetLifetimeWork(player->steamId);
            // One comparison covers both sides: the two diggers need more than 20, and the joiner
            // must not have more than that.
            CHECK((work[size_t(WorkCategory::Mine)] > 20) == (player->index < 2)); // the third one only watched
        }
    });

    // A player who keeps rejoining has to wait for the tunnel, but gets it.
    std::string home = joiner.transport.Host();
    // Each round asks for a snapshot again until the allowance runs out. That is why the last join
    // still differs from the host at first, and matches once the waiting request has been
    // answered.
    for (int i = 0; i < 5; ++i) {
        crew.Leave(crew[2]);
        SessionMember& again = crew.Join({}, home);
        crew.RunUntil([&] { return again.InWorld(); }, 30);
        crew.Run(0.2);
    }
    CHECK_FALSE(sameAsHost(2));
    crew.RunUntil([&] { return sameAsHost(2); }, 15);

    // A client can't ask for more than the strongest tool can do.
    int before = SolidSamples(crew.Host());
    float nan = std::numeric_limits<float>::quiet_NaN();
    // The first pair is cut down to the tunnel's limits and still digs. The other three are turned
    // away, two for NaN and one for a negative strength.
    for (auto [strength, radius] : {std::pair(1000.0f, 1000.0f), {nan, 1.0f}, {1.0f, nan}, {-1.0f, 1.0f}})
        crew[1].Do([&, strength = strength, radius = radius] {
            TunnelTerrain::Instance()->RequestDig({-33.7f, 1.5f, 26}, strength, radius, {1, 0, 0}, {});
        });
    crew.Run(0.5);
    // Some earth has to go, which shows that the oversized dig was reduced and not refused. Fewer
    // than 600 samples may go, far less than a radius of 1000 would take.
    CHECK(SolidSamples(crew.Host()) < before);
    CHECK(SolidSamples(crew.Host()) > before - 600);

    // Loading brings an older state back, and a world without one has untouched tunnels.
    auto saved = crew.Host().Do([] { return ToJson(TunnelTerrain::CaptureSaveData()()); });
    // A copy, because the next digs change the field itself.
    std::vector<int8_t> density = TunnelOf(crew.Host()).Field().density;
    for (int i = 0; i < 10; ++i) DigAtRandom(crew[1], random);
    crew.Run(0.3);
    // Makes sure that there is something for the load to undo.
    CHECK(TunnelOf(crew.Host()).Field().density != density);
    crew.Host().Do([&] { TunnelTerrain::ApplySaveData(FromJson<AllTunnelsSaveData>(saved)); });
    crew.Run(1);
    CHECK(TunnelOf(crew.Host()).Field().density == density);
    for (size_t i = 1; i < 3; ++i) CHECK(sameAsHost(i));
    // The id matches, but the density can't fill the grid. The host has to report the loss and go
    // back to untouched earth, and the clients have to follow.
    crew.Host().Do([&] { TunnelTerrain::ApplySaveData({{{"tunnel", "AAAA", {}}}}); }); // it doesn't fit
    crew.Run(1);
    CHECK(crew.Host().Logged("saved tunnel doesn't fit this grid"));
    CHECK(SolidSamples(crew.Host()) == whole);
    for (size_t i = 1; i < 3; ++i) CHECK(sameAsHost(i));
}

TEST_CASE("the tunnel's layers, and the way out of it") {
    PlayerCrew crew(1);
    crew.RunUntil([&] { return crew.Host().InWorld(); }, 60);
    crew.Host().Do([] {
        TunnelTerrain& tunnel = *TunnelTerrain::Instance();
        auto layerAt = [&](Vector3 place) { return DugLayers::IdOf(tunnel.TypeAt(place)); };
        // Three places, each deeper in, lie in the tunnel's three layers. Their ids run from 100
        // to 102, and 103 must not resolve to anything.
        CHECK(layerAt({-27, 1.5f, 12}) == 100);
        CHECK(layerAt({-33.7f, 1.5f, 16}) == 101);
        CHECK(layerAt({-33.7f, 1.5f, 29}) == 102);
        CHECK(DugLayers::Resolve(102)->resourceType == ResourceType::Stone);
        CHECK(!DugLayers::Resolve(103));
        CHECK(tunnel.IsSolidAt({-27, 1.5f, 12}));
        CHECK(!tunnel.IsSolidAt({-21, 1.5f, 12}));
        // Counts what lies ahead of the mouth in the digging direction. The first entry belongs to
        // the first layer, the one with id 100.
        CHECK(tunnel.CountLayers({-23, 1.5f, 12}, {-1, 0, 0}, 3, 20)[0] > 200);

        // Toward the mouth all along the route, but not beside it, and not near the end
        TunnelDrainRoute& route = *TunnelDrainRoute::Instance();
        struct Case {
            Vector3 place, way;
            int remaining; // centimetres; 0: pieces aren't guided
        };
        // The first two places are on the route, deep inside and nearer the mouth, so the
        // remaining way shrinks from 3525 to 1140. The third is 1.9 m to the side of the second,
        // and the last is close to the end.
        for (const Case& c :
             {Case{{-33.7f, 0.3f, 28}, {0, 0, -1}, 3525}, Case{{-25, 0.3f, 12.5f}, {1, 0, -0.2f}, 1140},
              Case{{-25, 0.3f, 14.4f}, {}, 0}, Case{{-14.5f, 0.3f, 12.8f}, {}, 0}}) {
            Vector3 way;
            int remaining = 0;
            CHECK(route.TryGetDrainDirection(c.place, 1, way, remaining) == (c.remaining > 0));
            // Applies to unguided places too: there the direction has to be about zero.
            CHECK(Distance(way, c.way) < 0.1f);
            // The tolerance is relative, so about 35 cm for the longest way.
            if (c.remaining > 0) CHECK(remaining == doctest::Approx(c.remaining).epsilon(0.01));
        }
    });
}
