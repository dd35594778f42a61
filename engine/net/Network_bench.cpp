/*
 * Measures three costs of the networking layer: a command sent and run, a host's frame in which
 * nothing has changed, and a client joining a full world. Each benchmark builds a crew on content
 * with one template, spawns copies of it on the host and then times only the step it is about.
 */
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/NetworkTransform.h"
#include "engine/net/testing/Crew.h"
#include "engine/net/testing/TestContent.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/testing/Bench.h"

namespace {

class Crank : public NetworkComponent {
    COMPONENT(Crank, NetworkComponent);

public:
    Sync<float> angle{this};
    Sync<int> turns{this};
    // Uses each argument, so sum shows that the command ran with what was sent: 3, 0.5 and x = 1
    // add 4.5 per call.
    void CmdTurn(int by, float at, Vector3 hand) { sum += float(by) + at + hand.x; }
    float sum = 0;
};
COMPONENT_CLASS(Crank) { COMMAND(CmdTurn, AnyClient); }

TestContent CrankContent() {
    return {
        {"Prefabs/Crank", R"({"components": {"NetworkIdentity": {}, "Crank": {}, "NetworkTransform": {}}})"}};
}

void SpawnCranks(int count) {
    for (int i = 0; i < count; ++i) NetworkServer::Spawn(Instantiate(*Assets::LoadTemplate("Prefabs/Crank")));
}

void SendCommand(benchmark::State& state) {
    TestContent content = CrankContent();
    Crew crew(1, content.path);
    crew.Host().Do([] { SpawnCranks(1); });
    Crank& crank = crew.Host().Do([]() -> Crank& { return *GameObject::Find<Crank>(); });
    // Keeps the host's peer current for the loop, which calls Send directly and not through Do.
    Peer::Scope scope(crew.Host().peer);
    for (auto _ : state) crank.Send<&Crank::CmdTurn>(3, 0.5f, Vector3(1, 2, 3));
    if (crank.sum == 0) state.SkipWithError("no command arrived");
    AimForTime(state, 0.001);
}
BENCHMARK(SendCommand)->Name("a command with three arguments, packed and dispatched");

void IdleObjects(benchmark::State& state) {
    TestContent content = CrankContent();
    Crew crew(2, content.path);
    crew.Host().Do([] { SpawnCranks(1000); });
    // Lets the traffic of spawning 1,000 objects pass before the timing starts.
    crew.Run(3);
    for (auto _ : state) crew.Host().Frame(0.02);
    AimForTime(state, 0.2);
}
BENCHMARK(IdleObjects)->Name("a host's frame with 1,000 idle networked objects");

void Join(benchmark::State& state) {
    TestContent content = CrankContent();
    Crew crew(1, content.path);
    crew.Host().Do([] { SpawnCranks(2000); });
    for (auto _ : state) {
        auto& joiner = crew.Join();
        crew.RunUntil([&] { return joiner.InWorld(); }, 10);
        // Leaving isn't timed. The client stops, the crew runs on briefly and the member is taken
        // out, so each round starts from a host without it.
        state.PauseTiming();
        joiner.Do([] { NetworkManager::Instance().StopClient(); });
        crew.Run(0.1);
        crew.Leave(joiner);
        state.ResumeTiming();
    }
    AimForTime(state, 50);
}
BENCHMARK(Join)->Name("a client joins a world of 2,000 objects, both sides");
}
