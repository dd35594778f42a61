/*
 * Measures the extra time a host's frame takes when a scan happens in it. A crew of one loads the
 * world and the rig is opened to its widest limits. Then plain frames are timed, then frames with
 * a scan, and the difference is the result.
 */
#include "engine/objects/GameObject.h"
#include "engine/testing/Bench.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/scanner/ScannerRig.h"

// What a scan costs a host beyond its usual frames. It covers as much as a scan ever can.
static void Scan(benchmark::State& state) {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    auto& egg = host.Do([] { return std::ref(*GameObject::Find<TerrainDepositManager>()); }).get();
    crew.RunUntil([&] { return egg.IsInitialized(); }, 60);
    host.Do([] {
        auto& rig = *ScannerRig::Instance();
        // No cooldown, since the timed runs below scan again and again.
        rig.SetMaxSpread(1), rig.SetMaxDepth(1), rig.SetScanCooldown(0);
    });
    crew.Run(5);
    double cost = 0;
    for (auto _ : state) {
        double usual = UsualTime(201, [&] { host.Frame(0.02); });
        cost = UsualTime(201,
                         [&] {
                             host.Do([] { ScannerRig::Instance()->ServerScan(); });
                             host.Frame(0.02);
                         }) -
               usual;
    }
    AimForAtMost(state, cost, 0.5, "ms");
}
// One iteration is enough, as UsualTime is already given 201 runs for each side.
BENCHMARK(Scan)->Name("a scan of the egg, on a host")->Iterations(1);
