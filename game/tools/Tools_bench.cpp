/*
 * Measures the cost of a strike by comparing frame times during a swing with those of the idle
 * frames just before it. One host walks around the egg, and a drop in the shovel's durability
 * marks the moment when a strike has landed. The median over all landed strikes is reported.
 */
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/testing/Bench.h"
#include "game/player/Player.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/shell/EggShellManager.h"
#include "game/terrain/EggTerrain.h"

#include <algorithm>
#include <chrono>

// How long a strike with a shovel takes a host beyond its usual frames, from the swing until the flesh is dug.
static void Strike(benchmark::State& state) {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.AwaitWorlds();
    HeldItem& shovel = host.Do([] {
        // With the shell switched off, the shovel meets flesh straight away.
        GameObject::Find<EggShellManager>()->gameObject.SetActive(false);
        GameObject& item = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Shovel"), {0, 3, -14}, {});
        NetworkServer::Spawn(item);
        Player::Local()->gameObject.Get<NetworkItemSync>()->ServerGiveItem(item.Get<HeldItem>());
        return std::ref(*item.Get<HeldItem>());
    });
    Random random(1);
    auto frame = [&] {
        auto start = std::chrono::steady_clock::now();
        host.Frame(0.02);
        return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
    };
    auto median = [](std::vector<double> values) {
        std::ranges::nth_element(values, values.begin() + ptrdiff_t(values.size() / 2));
        return values[values.size() / 2];
    };
    std::vector<double> strikes;
    for (auto _ : state)
        for (int i = 0; i < 60; ++i) {
            // Sixty steps of 6 degrees make one full circle, so the strikes are spread over the
            // whole egg.
            Vector3 way = Quaternion::Euler(0, 6 * float(i), 0) * Vector3{0, 0, -1};
            host.Stand(way * 5.2f + Vector3{0, -1, 0}, way * 3.5f + Vector3{0, random.Float(0.6f, 1.4f), 0});
            std::vector<double> idle;
            for (int k = 0; k < 40; ++k) idle.push_back(frame());
            // Only the last 20 of the 40 idle frames count, which leaves the first 20 for the move
            // to settle.
            double usual = median({idle.end() - 20, idle.end()}), spent = 0;
            int before = shovel.Durability();
            host.HoldButton();
            // With a usual frame of 5 ms, frames of 5, 6 and 12 ms add 0, 1 and 7, so 8 ms are
            // spent.
            for (int k = 0; k < 40 && shovel.Durability() == before; ++k) spent += frame() - usual;
            host.HoldButton("leftButton", false);
            if (shovel.Durability() < before) strikes.push_back(spent);
            for (int k = 0; k < 20; ++k) frame();
        }
    // If no strike landed, the huge value keeps an empty run from looking fast.
    AimForAtMost(state, strikes.empty() ? 1e9 : median(strikes), 0.3, "ms");
}
BENCHMARK(Strike)->Name("a strike, from the swing to the dug flesh, on a host")->Iterations(1);
