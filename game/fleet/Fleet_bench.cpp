#include "engine/objects/GameObject.h"
#include "engine/testing/Bench.h"
#include "game/fleet/drones/DeliveryDrone.h"
#include "game/fleet/testing/RobotCrew.h"
#include "game/flight/FlightVolume.h"

namespace {

// All robots are working: collectors fill buckets, drones bring them to the machine.
void Robots(benchmark::State& state) {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    host.Do(&TakeDoorsOut);
    host.BeginShift();
    auto work = [&] {
        host.Do([] {
            for (auto* terminal : GameObject::FindAll<GarageTerminal>()) terminal->ServerForceUnlock();
            const GameObject* crystal = Assets::LoadTemplate("Prefabs/Pickups/Crystal");
            for (int i = 0; i < 60; ++i)
                GenericPickup::ServerSpawn(crystal, {float(i % 10) * 1.5f - 7, -1, float(i / 10) - 10.5f}, {},
                                           {}, 0);
        });
        crew.Run(40);
    };
    auto frames = [&] { return UsualTime(600, [&] { crew.Frame(); }); };
    double with = 0, without = 0;
    for (auto _ : state) {
        work();
        with = frames();
        host.Do([] {
            for (auto* robot : GameObject::FindAll<CollectorBot>()) robot->gameObject.SetActive(false);
            for (auto* drone : GameObject::FindAll<DeliveryDrone>()) drone->gameObject.SetActive(false);
        });
        without = frames();
    }
    AimForAtMost(state, with - without, 0.5, "ms");
}
BENCHMARK(Robots)->Name("a host's frame with five robots at work")->Iterations(1);

void FlightPath(benchmark::State& state) {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    host.Do(&TakeDoorsOut);
    auto& air = *host.Do([] { return FlightVolume::Instance(); });
    crew.RunUntil([&] { return host.Do([&] { return air.IsReady(); }); }, 60);
    double longest = 0;
    for (auto _ : state)
        host.Do([&] {
            std::vector<Vector3> path;
            for (auto [from, to] : {std::pair(Vector3{-30, 0.6f, 7.2f}, Vector3{14, 1, 12}),
                                    {{14, 1, 12}, {-30, 0.6f, 7.2f}},
                                    {{0, -0.3f, -9}, {-1, -0.3f, 9}},
                                    {{12, 8, -12}, {-17.15f, 2.45f, 8}}})
                longest = std::max(longest, UsualTime(30, [&] { air.TryFindPath(from, to, path, 0.95f); }));
        });
    AimForAtMost(state, longest, 3, "ms");
}
BENCHMARK(FlightPath)->Name("a drone's way across the hall")->Iterations(1);
}
