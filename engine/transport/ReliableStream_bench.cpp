// A joiner downloads the world while every frame's small messages share the connection: 80 ms each way, 5 %
// of all datagrams lost. Speed and delay are measured in simulated time.
#include "engine/testing/Bench.h"
#include "engine/transport/MemoryNetwork.h"

#include <cstring>

namespace {
constexpr double Frame = 1.0 / 60;
constexpr double Duration = 60;

struct Join {
    double bytes = 0;
    double speed = 0;  // bytes a second
    double latest = 0; // the longest delay of a small message, in seconds
};

Join SimulateJoin(uint64_t seed) {
    Join join;
    double now = 0;
    auto clock = [&] { return now; };
    MemoryNetwork network(seed);
    MemoryTransport host(network, clock), client(network, clock, {.delay = 0.08, .loss = 0.05});

    int connection = 0;
    double begin = 0;
    host.onServerConnected = [&](int id, const std::string&) { connection = id, begin = now; };
    client.onClientData = [&](Transport::Bytes message, int) {
        join.bytes += double(message.size());
        join.speed = join.bytes / (now - begin);
        double sentAt;
        std::memcpy(&sentAt, message.data(), sizeof sentAt);
        if (message.size() == sizeof sentAt) join.latest = std::max(join.latest, now - sentAt);
    };
    host.ServerStart();
    client.ClientConnect(host.Host());

    // The session sends a joiner 1 MiB a second in pieces of 64 KiB.
    std::vector<uint8_t> piece(65536);
    double sent = 0;
    while (!connection || now < begin + Duration) {
        now += Frame;
        host.ServerEarlyUpdate();
        client.ClientEarlyUpdate();
        if (connection) {
            for (; sent < (now - begin) * 0x1p20; sent += double(piece.size())) {
                host.ServerSend(connection, piece, Transport::Reliable);
            }
            host.ServerSend(connection, {reinterpret_cast<uint8_t*>(&now), sizeof now}, Transport::Reliable);
        }
        host.ServerLateUpdate();
        client.ClientLateUpdate();
        network.Exchange(now);
    }
    return join;
}

void JoinSpeed(benchmark::State& state) {
    double speed = 1e9;
    uint64_t seed = 0;
    for (auto _ : state) speed = std::min(speed, SimulateJoin(++seed).speed);
    AimForAtLeast(state, speed / 1000, 900, "KB/s");
}
BENCHMARK(JoinSpeed)->Name("a join at 80 ms and 5 % loss: slowest of ten")->Iterations(10);

void SmallMessages(benchmark::State& state) {
    double latest = 0;
    uint64_t seed = 0;
    for (auto _ : state) latest = std::max(latest, SimulateJoin(++seed).latest);
    AimForAtMost(state, latest, 0.5, "s");
}
BENCHMARK(SmallMessages)->Name("a join at 80 ms and 5 % loss: latest small message")->Iterations(10);

void ProcessorTime(benchmark::State& state) {
    for (auto _ : state) SimulateJoin(1);
    AimForTime(state, 60); // 1 ms for each second of play, both ends and the simulated link
}
BENCHMARK(ProcessorTime)->Name("a join of one minute: processor time")->Unit(benchmark::kMillisecond);
}
