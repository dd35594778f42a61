#include "engine/transport/MemoryNetwork.h"

#include <algorithm>
#include <cstring>
#include <deque>
#include <fmt/format.h>
#include <mutex>

namespace {
constexpr uint32_t FirstIp = 10u << 24 | 1, Move = 1 << 16; // 10.0.0.2 moves to 10.1.0.2
constexpr double LongestWait = 0.5;
constexpr double LongestOvertaking = 0.05;
}

struct MemoryNetwork::Node {
    uint32_t ip;
    Link link;
    Lane up, down;

    std::mutex mutex; // for what follows: several peers can share a node, each on a thread of its own
    std::vector<Datagram> sent;
    std::map<uint16_t, Socket*> sockets; // by port
    uint16_t lastPort = 49151;
    std::linear_congruential_engine<uint64_t, 6364136223846793005, 1442695040888963407, 0> random;

    Key256 NewKey() {
        std::lock_guard lock(mutex);
        Key256 key;
        for (size_t i = 0; i < key.size(); i += 8) {
            uint64_t part = random();
            std::memcpy(&key[i], &part, 8);
        }
        return key;
    }
};

struct MemoryNetwork::Socket : DatagramSocket {
    Socket(Node& home, uint16_t port) : node(home), port(port) { node.sockets[port] = this; }
    ~Socket() override {
        std::lock_guard lock(node.mutex);
        node.sockets.erase(port);
    }

    int Port() const override { return port; }
    void Send(const Address& to, std::span<const uint8_t> bytes) override {
        std::lock_guard lock(node.mutex);
        node.sent.push_back({{node.ip, port}, to, {bytes.begin(), bytes.end()}});
    }
    std::optional<std::span<const uint8_t>> Receive(Address& from) override {
        if (arrived.empty()) return std::nullopt;
        last = std::move(arrived.front());
        arrived.pop_front();
        from = last.from;
        return last.bytes;
    }

    Node& node;
    uint16_t port;
    std::deque<Datagram> arrived;
    Datagram last;
};

MemoryNetwork::MemoryNetwork(uint64_t seed) : _random(seed) {}

MemoryNetwork::~MemoryNetwork() = default;

void MemoryNetwork::Exchange(double now) {
    for (auto& node : _nodes) {
        // Whichever of its peers ran first, the order is the same.
        std::ranges::stable_sort(node->sent, {}, [](auto& datagram) { return datagram.from.port; });
        for (Datagram& datagram : node->sent) Carry(std::move(datagram), now);
        node->sent.clear();
        if (node->sockets.empty()) node->sent.shrink_to_fit(); // nobody is there any more
    }
    while (!_onTheWay.empty() && _onTheWay.begin()->first <= now) {
        Datagram datagram = std::move(_onTheWay.begin()->second);
        _onTheWay.erase(_onTheWay.begin());
        auto& sockets = _nodes[(datagram.to.ip - FirstIp) % Move]->sockets;
        auto socket = sockets.find(datagram.to.port);
        if (socket != sockets.end()) socket->second->arrived.push_back(std::move(datagram));
    }
}

// Over the sender's line, then the receiver's.
void MemoryNetwork::Carry(Datagram datagram, double now) {
    size_t to = (datagram.to.ip - FirstIp) % Move;
    if (to >= _nodes.size()) return;
    Node& sender = *_nodes[datagram.from.ip - FirstIp];
    Node& receiver = *_nodes[to];
    if (datagram.to.ip != receiver.ip + uint32_t(receiver.link.moves) * Move) return;
    datagram.from.ip += uint32_t(sender.link.moves) * Move;
    double time = now;
    if (sender.link.tap) *sender.link.tap += AsText(datagram.bytes);
    if (!Pass(sender.link, sender.up, datagram.bytes.size(), time)) return;
    if (!Pass(receiver.link, receiver.down, datagram.bytes.size(), time)) return;

    for (const Link* link : {&sender.link, &receiver.link}) {
        if (link->reorder > 0 && Chance() < link->reorder) time += Chance() * LongestOvertaking;
        if (link->duplicate > 0 && Chance() < link->duplicate) {
            _onTheWay.emplace(time + Chance() * LongestOvertaking, datagram);
        }
    }
    _onTheWay.emplace(time, std::move(datagram));
}

// Returns false if the datagram is lost. Otherwise `time` becomes that of its arrival at the other end.
bool MemoryNetwork::Pass(const Link& link, Lane& lane, size_t size, double& time) {
    if (link.loss > 0 && Chance() < link.loss) return false;
    if (link.rate > 0) {
        double begin = std::max(time, lane.freeAt);
        if (begin - time > LongestWait) return false;
        time = lane.freeAt = begin + double(size) / link.rate;
    }
    time += link.delay;
    if (link.jitter > 0) time += Chance() * link.jitter;
    time = lane.lastAt = std::max(time, lane.lastAt);
    return true;
}

MemoryNetwork::Node& MemoryNetwork::NodeAt(const std::string& host) {
    if (auto ip = Address::ParseIp(host)) return *_nodes.at(*ip - FirstIp);
    Node& node = *_nodes.emplace_back(std::make_unique<Node>());
    node.ip = FirstIp + uint32_t(_nodes.size()) - 1;
    node.random.seed(node.ip);
    return node;
}

MemoryTransport::MemoryTransport(MemoryNetwork& network, std::function<double()> clock, const Link& link,
                                 const std::string& host)
    : StreamTransport("kcp", std::move(clock), [this] { return _node.NewKey(); }),
      _node(network.NodeAt(host)) {
    _node.link = link;
}

std::string MemoryTransport::Host() const { return Address{_node.ip, 0}.Host(); }

Link& MemoryTransport::Line() { return _node.link; }

std::optional<uint32_t> MemoryTransport::Resolve(const std::string& host, ClientFault&) {
    return host == "localhost" ? _node.ip : Address::ParseIp(host);
}

std::unique_ptr<DatagramSocket> MemoryTransport::OpenSocket(int port, std::string& error) {
    std::lock_guard lock(_node.mutex);
    if (port == 0) {
        do _node.lastPort = _node.lastPort == 65535 ? 49152 : _node.lastPort + 1;
        while (_node.sockets.contains(_node.lastPort));
        port = _node.lastPort;
    }
    if (_node.sockets.contains(uint16_t(port))) {
        error = fmt::format("port {} is in use", port);
        return nullptr;
    }
    return std::make_unique<MemoryNetwork::Socket>(_node, uint16_t(port));
}
