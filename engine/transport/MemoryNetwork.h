// A network inside one process, for tests: datagrams between peers, with the delays and losses of real lines.
//
// Everything follows the given time and seed: a run always gives the same result, whatever threads the peers
// run on. For that, whoever steps the peers has to keep to this order:
//   1. all peers run their frames, each on any thread; what they send stays with them;
//   2. when none are running any more, Exchange(now) carries the datagrams over.
// Over perfect lines, whatever was sent in one frame is there in the next.
//
//   MemoryNetwork network;
//   MemoryTransport host(network, clock), client(network, clock, {.delay = 0.08, .loss = 0.05});
//   host.ServerStart();
//   client.ClientConnect(host.Host());
#pragma once

#include "engine/transport/StreamTransport.h"

#include <map>
#include <random>
#include <vector>

// A peer's line to the network. A datagram passes through the sender's line, then the receiver's.
struct Link {
    double delay = 0;     // seconds, each way
    double jitter = 0;    // up to this many seconds more; datagrams stay in order
    double loss = 0;      // the share of datagrams that are lost,
    double duplicate = 0; // that arrive twice,
    double reorder = 0;   // and that arrive up to 50 ms late, after others
    double rate = 0;      // bytes a second each way; whatever waits longer than 0.5 s is lost; 0: no limit
    int moves = 0;        // how often it has been given another address
    std::string* tap = nullptr; // if set, what its peer sends is appended here
};

class MemoryNetwork {
public:
    explicit MemoryNetwork(uint64_t seed = 1);
    MemoryNetwork(const MemoryNetwork&) = delete;
    ~MemoryNetwork();

    // Carries what was sent since the last exchange, and delivers what is due. No peer may be running.
    void Exchange(double now);

private:
    friend class MemoryTransport;
    struct Node;
    Node& NodeAt(const std::string& host); // a new one if no host is given
    struct Socket;
    struct Datagram {
        Address from, to;
        std::vector<uint8_t> bytes;
    };
    // One direction of a line.
    struct Lane {
        double freeAt = 0; // when it will have sent everything it was given
        double lastAt = 0; // when its last datagram arrives
    };

    double Chance() { return double(_random() >> 11) * 0x1p-53; }
    bool Pass(const Link& link, Lane& lane, size_t size, double& time);
    void Carry(Datagram datagram, double now);

    std::mt19937_64 _random;
    std::vector<std::unique_ptr<Node>> _nodes; // the first one's address is 10.0.0.1
    std::multimap<double, Datagram> _onTheWay; // by time of arrival, then in sending order
};

// A peer's transport over such a network. Create and destroy it while no other peer is running, and destroy
// it before the network.
class MemoryTransport : public StreamTransport {
public:
    // On a computer of its own, or on an earlier transport's, by its address.
    MemoryTransport(MemoryNetwork& network, std::function<double()> clock, const Link& link = {},
                    const std::string& host = "");

    // Its address, such as "10.0.0.1".
    std::string Host() const;
    // Can change between frames. A loss of 1 cuts the line.
    Link& Line();

protected:
    std::unique_ptr<DatagramSocket> OpenSocket(int port, std::string& error) override;
    std::optional<uint32_t> Resolve(const std::string& host, ClientFault&) override;
    std::string OwnHost() override { return Host(); }

private:
    MemoryNetwork::Node& _node;
};
