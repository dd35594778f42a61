// A joiner downloads the world while the others' small messages share its connection: 80 ms each way, 5 % of
// all datagrams lost. Aims: 900 KB/s, and no small message later than 0.5 s. These two count in simulated
// time; the benchmark's own time is what the processor spends on it.
#include "engine/transport/MemoryNetwork.h"

#include <benchmark/benchmark.h>
#include <cstring>

static void JoinAt80msAnd5PercentLoss(benchmark::State& state) {
    constexpr double Frame = 1.0 / 60;
    constexpr double Duration = 60;
    constexpr size_t Piece = 65536; // the session sends 1 MiB a second in such pieces
    double kilobytes = 0, latest = 0;
    uint64_t seed = 1;

    for (auto _ : state) {
        double now = 0;
        auto clock = [&] { return now; };
        MemoryNetwork network(seed++);
        MemoryTransport host(network, clock), client(network, clock, {.delay = 0.08, .loss = 0.05});

        double arrived = 0, last = 0;
        client.onClientData = [&](Transport::Bytes message, int) {
            if (message.size() != sizeof(double)) {
                arrived += double(message.size());
                last = now;
                return;
            }
            double sentAt;
            std::memcpy(&sentAt, message.data(), sizeof sentAt);
            latest = std::max(latest, now - sentAt);
        };
        int connection = 0;
        double begin = 0;
        host.onServerConnected = [&](int id, const std::string&) {
            connection = id;
            begin = now;
        };
        host.ServerStart();
        client.ClientConnect(host.Host());

        std::vector<uint8_t> piece(Piece, 7);
        double sent = 0;
        while (!connection || now < begin + Duration) {
            now += Frame;
            host.ServerEarlyUpdate();
            client.ClientEarlyUpdate();
            if (connection) {
                for (; sent < (now - begin) * 0x1p20; sent += Piece) host.ServerSend(connection, piece, 0);
                auto* bytes = reinterpret_cast<const uint8_t*>(&now);
                host.ServerSend(connection, {bytes, sizeof now}, 0);
            }
            host.ServerLateUpdate();
            client.ClientLateUpdate();
            network.Exchange(now);
        }
        kilobytes += arrived / 1000 / (last - begin);
    }
    state.counters["KB/s (aim 900)"] = kilobytes / double(state.iterations());
    state.counters["latest, s (aim 0.5)"] = latest;
    state.SetBytesProcessed(int64_t(double(state.iterations()) * Duration * 0x1p20));
}
BENCHMARK(JoinAt80msAnd5PercentLoss)->Unit(benchmark::kMillisecond)->Iterations(10);
