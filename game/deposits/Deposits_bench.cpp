/*
 * Measures what the deposits' objects add to a host's frame. HostFrame builds a world, spawns an
 * object at the place of nearly every deposit if asked to, and times the frames. The benchmark
 * subtracts a world without these objects from one with them, so what both have in common cancels
 * out.
 */
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/testing/Bench.h"
#include "game/deposits/FreedDeposit.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/player/testing/PlayerCrew.h"

namespace {

// What a host usually needs for a frame, in milliseconds, with all deposits in sight, or none
double HostFrame(bool withDeposits) {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    TerrainDepositManager& egg = host.Do([] { return std::ref(*GameObject::Find<TerrainDepositManager>()); });
    crew.RunUntil([&] { return egg.IsInitialized(); }, 60);
    host.Do([&] {
        for (const Deposit& deposit : egg.Deposits()) {
            const TerrainDepositType& type = *egg.DepositTypes()[size_t(deposit.typeIndex)];
            if (!withDeposits || type.name == "ItemCache") continue; // it wouldn't stay
            GameObject& object = Instantiate(type.freedDepositPrefab->gameObject, egg.ToWorld(deposit), {});
            object.Get<FreedDeposit>()->SetData(-1, {}, 1, type.resourceType);
            NetworkServer::Spawn(object);
        }
    });
    // Time passes first, so that the spawning itself isn't measured.
    crew.Run(10);
    return UsualTime(501, [&] { host.Frame(0.02); });
}

void DepositsInSight(benchmark::State& state) {
    double cost = 0;
    for (auto _ : state) cost = HostFrame(true) - HostFrame(false);
    AimForAtMost(state, cost, 0.2, "ms");
}
// One iteration already builds two worlds and times 501 frames in each.
BENCHMARK(DepositsInSight)->Name("what 150 deposits add to a host's frame")->Iterations(1);
}
