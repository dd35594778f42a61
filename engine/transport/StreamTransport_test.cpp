// Connections over simulated lines: messages arrive, and every connection begins and ends once.
#include "engine/transport/DelayTransport.h"
#include "engine/transport/Handshake.h"
#include "engine/transport/MemoryNetwork.h"

#include <cstring>
#include <doctest/doctest.h>
#include <fmt/format.h>
#include <set>
#include <thread>

namespace {
constexpr double Frame = 0.02;

// Records every notice.
struct Notes {
    std::vector<std::string> lines;

    explicit Notes(Transport& transport) {
        transport.onClientConnected = [this] { lines.push_back("connected"); };
        transport.onClientDisconnected = [this] { lines.push_back("disconnected"); };
        transport.onClientError = [this](ClientFault, const std::string& reason) { lines.push_back(reason); };
        transport.onServerConnected = [this, &transport](int id, const std::string& address) {
            transport.ServerTrust(id);
            lines.push_back(fmt::format("{} connected from {}", id, address));
        };
        transport.onServerDisconnected = [this](int id) {
            lines.push_back(fmt::format("{} disconnected", id));
        };
        transport.onServerError = [this](int id, const std::string& reason) {
            lines.push_back(fmt::format("{}: {}", id, reason));
        };
    }
    std::vector<std::string> Take() { return std::exchange(lines, {}); }
};
using Lines = std::vector<std::string>;

struct Pair {
    double now = 100;
    std::function<double()> clock = [this] { return now; };
    MemoryNetwork network;
    MemoryTransport host, client;

    explicit Pair(const Link& link = {}, uint64_t seed = 1)
        : network(seed), host(network, clock), client(network, clock, link) {
        host.onServerConnected = [this](int id, const std::string&) { host.ServerTrust(id); };
    }

    void Step() {
        now += Frame;
        host.ServerEarlyUpdate();
        client.ClientEarlyUpdate();
        host.ServerLateUpdate();
        client.ClientLateUpdate();
        network.Exchange(now);
    }
    template <class Condition>
    bool RunUntil(Condition condition, double seconds) {
        for (double end = now + seconds; now < end; Step()) {
            if (condition()) return true;
        }
        return condition();
    }
    void Run(double seconds) {
        RunUntil([] { return false; }, seconds);
    }
    bool Connect() {
        if (!host.ServerActive()) host.ServerStart();
        client.ClientConnect(host.Host());
        return RunUntil([&] { return client.ClientConnected(); }, 5);
    }
};

// Random messages, the same for every generator with the same seed.
class Messages {
public:
    explicit Messages(unsigned seed) : _random(seed) {}

    std::vector<uint8_t> Next() {
        constexpr size_t Limits[] = {4, 40, 400, 4000, 70000, Transport::LargestMessage};
        // Most are small, as in the game.
        size_t kind = std::min<size_t>(size_t(std::countr_zero(_random() | 0x20)), 5);
        std::vector<uint8_t> message(_random() % (Limits[kind] + 1));
        for (uint8_t& byte : message) byte = uint8_t(_random());
        return message;
    }

private:
    std::mt19937 _random;
};

bool Same(Transport::Bytes a, const std::vector<uint8_t>& b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end());
}
}

TEST_CASE("messages of all sizes arrive whole and in order, both ways, over every line") {
    struct Case {
        const char* name;
        Link link;
    };
    for (auto& [name, link] : {
             Case{"perfect", {}},
             Case{"far", {.delay = 0.15}},
             Case{"5 % loss", {.delay = 0.08, .loss = 0.05}},
             Case{"wild", {.delay = 0.03, .jitter = 0.04, .loss = 0.2, .duplicate = 0.2, .reorder = 0.3}},
             Case{"slow", {.delay = 0.02, .rate = 400e3}},
         }) {
        CAPTURE(name);
        Pair pair(link);
        int toHost = 0, toClient = 0, damaged = 0;
        Messages expectedByHost(1), expectedByClient(2);
        pair.host.onServerData = [&](int, Transport::Bytes message, int) {
            damaged += !Same(message, expectedByHost.Next());
            toHost++;
        };
        pair.client.onClientData = [&](Transport::Bytes message, int) {
            damaged += !Same(message, expectedByClient.Next());
            toClient++;
        };
        REQUIRE(pair.Connect());

        constexpr int Count = 300;
        Messages fromClient(1), fromHost(2);
        for (int i = 0; i < Count; i++) {
            pair.client.ClientSend(fromClient.Next(), Transport::Reliable);
            pair.host.ServerSend(1, fromHost.Next(), Transport::Reliable);
            if (i % 7 == 0) pair.Step();
        }
        CHECK(pair.RunUntil([&] { return toHost == Count && toClient == Count; }, 120));
        CHECK(damaged == 0);
    }
}

// Unreliable messages are sent in every frame, as players' poses are.
TEST_CASE("a lost message is sent again soon, even when no other follows") {
    Pair pair({.delay = 0.08, .loss = 0.05});
    REQUIRE(pair.Connect());
    double sent = 0, latest = 0;
    bool arrived = true;
    pair.client.onClientData = [&](Transport::Bytes, int channel) {
        if (channel != Transport::Reliable) return;
        latest = std::max(latest, pair.now - sent);
        arrived = true;
    };
    for (int frame = 0; frame < 20000; ++frame) {
        if (arrived && frame % 10 == 0) {
            pair.host.ServerSend(1, std::vector<uint8_t>(20), Transport::Reliable);
            sent = pair.now;
            arrived = false;
        }
        pair.host.ServerSend(1, std::vector<uint8_t>(8), Transport::Unreliable);
        pair.client.ClientSend(std::vector<uint8_t>(8), Transport::Unreliable);
        pair.Step();
    }
    CHECK(latest < 0.8);
}

TEST_CASE("unreliable messages arrive once, or not at all") {
    Pair pair({.delay = 0.05, .jitter = 0.02, .loss = 0.1, .duplicate = 0.3, .reorder = 0.1});
    std::map<int, int> times;
    pair.host.onServerData = [&](int, Transport::Bytes message, int channel) {
        CHECK(channel == Transport::Unreliable);
        CHECK(message.size() == 1200);
        times[message[0] | message[1] << 8]++;
    };
    REQUIRE(pair.Connect());
    std::vector<uint8_t> message(1200);
    for (int i = 0; i < 1000; i++) {
        message[0] = uint8_t(i), message[1] = uint8_t(i >> 8);
        pair.client.ClientSend(message, Transport::Unreliable);
        pair.Step();
    }
    pair.Run(1);
    CHECK(times.size() > 850);
    CHECK(std::all_of(times.begin(), times.end(), [](auto& entry) { return entry.second == 1; }));
    CHECK_THROWS_AS(pair.client.ClientSend(std::vector<uint8_t>(1201), Transport::Unreliable),
                    std::length_error);
}

TEST_CASE("a download over a slow line uses it, and lets other messages through") {
    Pair pair({.delay = 0.04, .rate = 250e3});
    size_t downloaded = 0;
    double latest = 0;
    pair.client.onClientData = [&](Transport::Bytes message, int channel) {
        if (channel == Transport::Reliable) {
            downloaded += message.size();
            return;
        }
        double sentAt;
        std::memcpy(&sentAt, message.data(), sizeof sentAt);
        latest = std::max(latest, pair.now - sentAt);
    };
    REQUIRE(pair.Connect());

    constexpr size_t Size = 5'000'000; // 20 s at the line's full rate
    std::vector<uint8_t> piece(50000);
    for (size_t sent = 0; sent < Size; sent += piece.size())
        pair.host.ServerSend(1, piece, Transport::Reliable);
    double begin = pair.now;
    while (downloaded < Size && pair.now < begin + 60) {
        pair.host.ServerSend(1, {reinterpret_cast<uint8_t*>(&pair.now), sizeof pair.now},
                             Transport::Unreliable);
        pair.Step();
        if (pair.now < begin + 3) latest = 0; // until then the stream is finding out how fast the line is
    }
    CHECK(pair.now - begin < 23);
    CHECK(latest < 0.5);
}

TEST_CASE("both sides are told once that a connection begins and ends") {
    Pair pair({.delay = 0.05});
    Notes host(pair.host), client(pair.client);

    SUBCASE("the client leaves") {
        REQUIRE(pair.Connect());
        pair.client.ClientDisconnect();
        CHECK(client.Take() == Lines{"connected", "disconnected"});
        pair.Run(1);
        CHECK(host.Take() == Lines{"1 connected from 10.0.0.2", "1 disconnected"});
        // It returns, as another connection from the same address.
        REQUIRE(pair.Connect());
        pair.Run(0.1);
        CHECK(host.Take() == Lines{"2 connected from 10.0.0.2"});
    }
    SUBCASE("the server ends the connection, in the middle of the client's messages") {
        int heard = 0;
        pair.host.onServerData = [&](int id, Transport::Bytes, int) {
            heard++;
            pair.host.ServerDisconnect(id);
        };
        REQUIRE(pair.Connect());
        for (int i = 0; i < 3; i++) pair.client.ClientSend({}, Transport::Reliable);
        pair.Run(1);
        CHECK(heard == 1);
        CHECK(host.Take() == Lines{"1 connected from 10.0.0.2", "1 disconnected"});
        CHECK(client.Take() == Lines{"connected", "disconnected"});
        pair.client.ClientDisconnect();
        CHECK(client.Take().empty());
    }
    SUBCASE("the server stops while it delivers a message") {
        pair.host.onServerData = [&](int, Transport::Bytes, int) { pair.host.ServerStop(); };
        REQUIRE(pair.Connect());
        for (int i = 0; i < 3; i++) pair.client.ClientSend({}, Transport::Reliable);
        pair.Run(1);
        CHECK(!pair.host.ServerActive());
        CHECK(client.Take() == Lines{"connected", "disconnected"});
    }
    SUBCASE("the line is cut") {
        REQUIRE(pair.Connect());
        pair.client.Line().loss = 1;
        pair.Run(29);
        CHECK(pair.client.ClientConnected());
        pair.Run(3);
        CHECK(host.Take() ==
              Lines{"1 connected from 10.0.0.2", "1: nothing was heard for 30 s", "1 disconnected"});
        CHECK(client.Take() == Lines{"connected", "nothing was heard for 30 s", "disconnected"});
    }
    SUBCASE("the client's computer sleeps for a while, and wakes up with old messages") {
        REQUIRE(pair.Connect());
        pair.Run(1);
        pair.host.ServerSend(1, std::vector<uint8_t>(4), Transport::Reliable);
        pair.host.ServerLateUpdate();
        pair.network.Exchange(pair.now);
        pair.network.Exchange(pair.now += 60);
        pair.client.ClientEarlyUpdate();
        pair.client.ClientLateUpdate();
        CHECK(client.Take() == Lines{"connected", "nothing was heard for 30 s", "disconnected"});
    }
    SUBCASE("an idle connection lives on") {
        REQUIRE(pair.Connect());
        pair.Run(300);
        CHECK(pair.client.ClientConnected());
        CHECK(host.Take().size() == 1);
    }
    SUBCASE("the server restarts while the client is knocking") {
        pair.host.ServerStart();
        pair.client.ClientConnect("10.0.0.1");
        pair.Run(0.1);
        pair.host.ServerStop();
        pair.host.ServerStart();
        pair.Run(3);
        CHECK(client.Take() == Lines{"connected"});
    }
    SUBCASE("a slow computer's first frames last longer than anybody waits") {
        pair.host.ServerStart();
        pair.client.ClientConnect("10.0.0.1");
        for (double lasts : {15, 6, 6, 6}) pair.now += lasts, pair.Step();
        pair.Run(3);
        CHECK(client.Take() == Lines{"connected"});
    }
    SUBCASE("nobody is there") {
        pair.client.ClientConnect("10.0.0.1");
        pair.Run(11);
        CHECK(client.Take() == Lines{"no answer from 10.0.0.1:7777", "disconnected"});
        for (const char* wrong : {"", "10.0.0.1:", "10.0.0.1:99999", "10.0.0.1:x"}) {
            pair.client.ClientConnect(wrong);
            CHECK(client.Take() ==
                  Lines{fmt::format("'{}' isn't an address like 192.168.1.5 or 192.168.1.5:7778", wrong),
                        "disconnected"});
        }
        pair.client.ClientConnect("nowhere");
        CHECK(client.Take() == Lines{"'nowhere' has no IPv4 address", "disconnected"});
        CHECK_THROWS_AS(pair.client.ClientConnect(Uri{"carrier-pigeon", "10.0.0.1"}), std::invalid_argument);
    }
}

TEST_CASE("both ends know their line by the same name, and no other line has it") {
    Pair pair;
    std::set<Digest> names;
    for (int visit = 1; visit <= 3; ++visit) {
        CHECK(!pair.client.ClientLine());
        REQUIRE(pair.Connect());
        REQUIRE(pair.client.ClientLine());
        CHECK(pair.client.ClientLine() == pair.host.ServerLine(visit));
        CHECK(names.insert(*pair.client.ClientLine()).second);
        pair.client.ClientDisconnect();
        pair.Run(0.1);
        CHECK(!pair.host.ServerLine(visit));
    }
}

TEST_CASE("strangers have little time, and can send little") {
    Pair pair;
    bool trusted = false;
    int messages = 0, left = 0;
    pair.host.onServerConnected = [&](int id, const std::string&) {
        if (trusted) pair.host.ServerTrust(id);
    };
    pair.host.onServerData = [&](auto&&...) { ++messages; };
    pair.host.onServerDisconnected = [&](int) { ++left; };
    auto flood = [&] {
        for (int i = 0; i < 20000; ++i) pair.client.ClientSend({}, Transport::Unreliable);
        pair.Run(2);
    };

    SUBCASE("one that says nothing goes") {
        REQUIRE(pair.Connect());
        pair.Run(10);
        CHECK(pair.client.ClientConnected());
        pair.Run(10);
        CHECK(left == 1);
    }
    SUBCASE("one that floods goes soon") {
        REQUIRE(pair.Connect());
        flood();
        CHECK(left == 1);
        CHECK(messages < 20000);
    }
    SUBCASE("one that is known can send") {
        trusted = true;
        REQUIRE(pair.Connect());
        flood();
        pair.Run(20);
        CHECK(left == 0);
        CHECK(messages == 20000);
    }
}

TEST_CASE("flooding a host with greetings gets few answers, and keeps nobody out") {
    struct Stranger : MemoryTransport {
        using MemoryTransport::MemoryTransport;
        using MemoryTransport::OpenSocket;
    };
    int addresses = 1;
    SUBCASE("from one address") {}
    SUBCASE("from two hundred") { addresses = 200; }

    Pair pair;
    std::vector<std::unique_ptr<Stranger>> strangers;
    std::vector<std::unique_ptr<DatagramSocket>> sockets;
    std::string error;
    for (int i = 0; i < addresses; ++i) {
        strangers.push_back(std::make_unique<Stranger>(pair.network, pair.clock));
        sockets.push_back(strangers.back()->OpenSocket(0, error));
    }
    MemoryTransport newcomer(pair.network, pair.clock); // whose datagrams arrive after all others
    Address host{*Address::ParseIp(pair.host.Host()), uint16_t(pair.host.port)}, from;
    int answers = 0, frames = 0;
    auto flood = [&] {
        newcomer.ClientEarlyUpdate();
        newcomer.ClientLateUpdate();
        Handshake hello{Handshake::Hello};
        for (size_t i = 0; i < 1000; ++i) sockets[i % sockets.size()]->Send(host, hello.Write().Written());
        for (auto& socket : sockets)
            while (socket->Receive(from)) ++answers;
        ++frames;
        return newcomer.ClientConnected();
    };
    pair.host.ServerStart();
    pair.RunUntil([&] { return flood(), false; }, 1);
    newcomer.ClientConnect(pair.host.Host());
    CHECK(pair.RunUntil(flood, 2));
    CHECK(answers > frames);
    CHECK(answers < 110 * frames);
}

TEST_CASE("strangers who connect and say nothing make room for those who speak") {
    Pair pair;
    pair.host.onServerConnected = [](auto&&...) {};
    pair.host.onServerData = [&](int id, auto&&...) { pair.host.ServerTrust(id); };
    pair.host.ServerStart();
    std::vector<std::unique_ptr<MemoryTransport>> crowd;
    auto join = [&] {
        crowd.push_back(std::make_unique<MemoryTransport>(pair.network, pair.clock));
        crowd.back()->ClientConnect(pair.host.Host());
        return crowd.back().get();
    };
    auto run = [&](auto isDone, double seconds) {
        return pair.RunUntil(
            [&] {
                for (auto& each : crowd) each->ClientEarlyUpdate(), each->ClientLateUpdate();
                return isDone();
            },
            seconds);
    };
    for (int i = 0; i < 120; ++i) join();
    run([] { return false; }, 1.5);
    MemoryTransport* player = join();
    CHECK(run([&] { return player->ClientConnected(); }, 2));
    player->ClientSend(std::vector<uint8_t>(100), Transport::Reliable);
    for (int i = 0; i < 120; ++i) join();
    run([] { return false; }, 3);
    CHECK(player->ClientConnected());
}

TEST_CASE("a delayed transport holds what it sends, and keeps its order") {
    Pair pair;
    DelayTransport slow(std::make_unique<MemoryTransport>(pair.network, pair.clock), pair.clock);
    slow.latency = 0.2, slow.jitter = 0.1, slow.loss = 1;
    std::vector<size_t> sizes;
    double first = 0;
    pair.host.onServerData = [&](int, Transport::Bytes message, int) {
        if (sizes.empty()) first = pair.now;
        sizes.push_back(message.size());
    };
    auto run = [&](double seconds) {
        pair.RunUntil([&] { return slow.ClientEarlyUpdate(), slow.ClientLateUpdate(), false; }, seconds);
    };
    pair.host.ServerStart();
    slow.ClientConnect(pair.host.Host());
    run(1);
    double begin = pair.now;
    for (size_t size = 0; size < 5; size++) {
        slow.ClientSend(std::vector<uint8_t>(size), Transport::Reliable);
        slow.ClientSend({}, Transport::Unreliable);
    }
    run(1);
    CHECK(sizes == std::vector<size_t>{0, 1, 2, 3, 4});
    CHECK(first - begin > 0.19);
    CHECK(first - begin < 0.36);
}

TEST_CASE("a thousand visits leave nothing behind") {
    Pair pair({.delay = 0.03, .loss = 0.1, .duplicate = 0.1, .reorder = 0.1});
    int connected = 0, disconnected = 0;
    pair.host.onServerConnected = [&](int, const std::string&) { connected++; };
    pair.host.onServerDisconnected = [&](int) { disconnected++; };
    for (int i = 0; i < 1000; i++) {
        REQUIRE(pair.Connect());
        pair.client.ClientDisconnect();
    }
    pair.Run(60);
    CHECK(connected == 1000);
    CHECK(disconnected == 1000);
    CHECK(pair.host.ServerRemembers() == 0);
}

TEST_CASE("a run can be repeated, whatever threads the peers run on") {
    auto run = [](bool threads) {
        Pair pair({.delay = 0.05, .jitter = 0.03, .loss = 0.1, .duplicate = 0.1, .reorder = 0.2}, 7);
        Lines story;
        pair.host.onServerData = [&](int, Transport::Bytes message, int) {
            story.push_back(fmt::format("{} {}", pair.now, message.size()));
        };
        pair.host.ServerStart();
        pair.client.ClientConnect("10.0.0.1");
        Messages messages(3);
        for (int i = 0; i < 500; i++) {
            pair.now += Frame;
            auto stepHost = [&] { pair.host.ServerEarlyUpdate(), pair.host.ServerLateUpdate(); };
            std::thread other;
            if (threads)
                other = std::thread(stepHost);
            else
                stepHost();
            pair.client.ClientEarlyUpdate();
            if (pair.client.ClientConnected()) pair.client.ClientSend(messages.Next(), Transport::Reliable);
            pair.client.ClientLateUpdate();
            if (threads) other.join();
            pair.network.Exchange(pair.now);
        }
        return story;
    };
    Lines story = run(false);
    CHECK(story.size() > 100);
    CHECK(run(true) == story);
}

namespace {
// Its computer, or the router before it, can give it another address while it is connected.
struct RoamingTransport : MemoryTransport {
    using MemoryTransport::MemoryTransport;
    ~RoamingTransport() override { // while its places still exist
        onClientDisconnected = [] {};
        Shutdown();
    }
    std::vector<std::unique_ptr<DatagramSocket>> places; // it sends from the last one, unless told otherwise
    bool hearsAtAll = false;                             // as with a cable beside the Wi-Fi
    std::function<void(const Address& to, Transport::Bytes datagram)> eavesdropper = [](auto&&...) {};

    struct RoamingSocket : DatagramSocket {
        RoamingTransport& owner;

        explicit RoamingSocket(RoamingTransport& owner) : owner(owner) {}
        int Port() const override { return owner.places.front()->Port(); }
        void Send(const Address& to, Transport::Bytes datagram) override {
            owner.eavesdropper(to, datagram);
            (to.ownIp ? owner.places[to.ownIp - 1] : owner.places.back())->Send(to, datagram);
        }
        std::optional<Transport::Bytes> Receive(Address& from) override {
            for (size_t i = owner.hearsAtAll ? 0 : owner.places.size() - 1; i < owner.places.size(); ++i)
                if (auto datagram = owner.places[i]->Receive(from)) {
                    from.ownIp = uint32_t(i + 1);
                    return datagram;
                }
            return std::nullopt;
        }
    };
    std::unique_ptr<DatagramSocket> NewPlace(int port = 0) {
        std::string error;
        return MemoryTransport::OpenSocket(port, error);
    }
    std::unique_ptr<DatagramSocket> OpenSocket(int port, std::string&) override {
        places.push_back(NewPlace(port));
        return std::make_unique<RoamingSocket>(*this);
    }
    void Move() { places.push_back(NewPlace()); }
    void MoveBack() { std::swap(places.front(), places.back()); }
};

// Two players who talk all the time, and notice if anything is missing.
struct Talk {
    double now = 100;
    std::function<double()> clock = [this] { return now; };
    MemoryNetwork network;
    RoamingTransport host{network, clock}, client{network, clock, {.delay = 0.03, .loss = 0.02}};
    Notes hostNotes{host}, clientNotes{client};
    uint8_t toHost = 0, toClient = 0, atHost = 0, atClient = 0;
    int wrong = 0;
    double hostHeard = 0, clientHeard = 0, longestSilence = 0;

    Talk() {
        host.onServerData = [this](int, Transport::Bytes message, int) {
            wrong += message[0] != ++atHost;
            hostHeard = now;
        };
        client.onClientData = [this](Transport::Bytes message, int) {
            wrong += message[0] != ++atClient;
            clientHeard = now;
        };
        host.ServerStart();
        client.ClientConnect(host.Host());
        Run(1);
        longestSilence = 0;
    }
    template <class Meanwhile>
    void Run(double seconds, Meanwhile meanwhile) {
        for (double end = now + seconds; now < end; now += Frame) {
            host.ServerEarlyUpdate();
            client.ClientEarlyUpdate();
            if (client.ClientConnected()) client.ClientSend(std::array{++toHost}, Transport::Reliable);
            if (host.ServerLine(1)) host.ServerSend(1, std::array{++toClient}, Transport::Reliable);
            host.ServerLateUpdate();
            client.ClientLateUpdate();
            meanwhile();
            network.Exchange(now);
            longestSilence = std::max({longestSilence, now - hostHeard, now - clientHeard});
        }
    }
    void Run(double seconds) {
        Run(seconds, [] {});
    }
    void CheckAllIsWell() {
        CHECK(wrong == 0);
        CHECK(atHost > 0);
        CHECK(now - std::min(hostHeard, clientHeard) < 0.5);
        CHECK(hostNotes.Take() == Lines{"1 connected from 10.0.0.2"});
        CHECK(clientNotes.Take() == Lines{"connected"});
    }
};
}

TEST_CASE("a connection survives when one end gets another address") {
    Talk talk;
    uint32_t writesFrom = 0;
    talk.host.eavesdropper = [&](const Address& to, auto) { writesFrom = to.ownIp; };
    SUBCASE("the client's router gives it a new port") { talk.client.Move(); }
    SUBCASE("the client's router has a new address") { talk.client.Line().moves = 1; }
    SUBCASE("the client has a cable now, beside its Wi-Fi") {
        talk.client.hearsAtAll = true;
        talk.client.Move();
    }
    SUBCASE("the server") { talk.host.Move(); }
    SUBCASE("the server has a cable now, beside its Wi-Fi") {
        talk.host.hearsAtAll = true;
        talk.host.Move();
        talk.client.Line().loss = 1;
        talk.Run(1.7);
        CHECK(writesFrom == 0); // from the cable, as the Wi-Fi may be dead
        talk.client.Line().loss = 0;
        talk.Run(1);
        CHECK(writesFrom == 1); // to which the client writes
    }
    SUBCASE("the client, again and again") {
        for (int i = 0; i < 10; ++i) talk.client.Move(), talk.Run(5);
        talk.client.MoveBack();
    }
    talk.Run(5);
    talk.CheckAllIsWell();
    CHECK(talk.longestSilence < 2.5);
}

TEST_CASE("two connections survive when their router gives them each other's ports") {
    Talk talk;
    RoamingTransport neighbour(talk.network, talk.clock, {}, talk.client.Host());
    Notes notes(neighbour);
    auto neighbourPlays = [&] { neighbour.ClientEarlyUpdate(), neighbour.ClientLateUpdate(); };
    neighbour.ClientConnect(talk.host.Host());
    talk.Run(1, neighbourPlays);
    std::swap(talk.client.places.back(), neighbour.places.back());
    talk.Run(20, neighbourPlays);
    CHECK(notes.Take() == Lines{"connected"});
    CHECK(talk.clientNotes.Take() == Lines{"connected"});
    CHECK(talk.hostNotes.Take() == Lines{"1 connected from 10.0.0.2", "2 connected from 10.0.0.2"});
    CHECK(talk.longestSilence < 2.5);
    CHECK(talk.wrong == 0);
}

TEST_CASE("only the client itself can move its connection") {
    Talk talk;
    RoamingTransport stranger(talk.network, talk.clock);
    auto elsewhere = stranger.NewPlace();
    int drawn = 0;
    SUBCASE("whoever passes on its datagrams, faster than its own line, gets nothing") {
        uint64_t proof = 1;
        talk.client.eavesdropper = [&](const Address& to, Transport::Bytes datagram) {
            elsewhere->Send(to, datagram);
            if (auto question = Handshake::Read(datagram); question && question->proof)
                proof = question->proof;
        };
        auto answerCookies = [&] {
            Address from;
            while (auto datagram = elsewhere->Receive(from)) {
                auto cookie = Handshake::Read(*datagram);
                if (!cookie) ++drawn;
                if (!cookie || cookie->kind != Handshake::Cookie) continue;
                Handshake answer{Handshake::Connect, cookie->key, cookie->cookie, proof};
                elsewhere->Send(from, answer.Write().Written());
            }
        };
        talk.Run(5, answerCookies);
        talk.client.Move();
        talk.Run(5, answerCookies);
        CHECK(proof != 1);
    }
    SUBCASE("what it sent from an earlier address doesn't take it back there") {
        std::vector<std::pair<Address, std::vector<uint8_t>>> sent;
        talk.client.eavesdropper = [&](const Address& to, Transport::Bytes datagram) {
            if (Handshake::Read(datagram)) sent.push_back({to, {datagram.begin(), datagram.end()}});
        };
        talk.client.Move();
        talk.Run(3);
        CHECK(!sent.empty());
        talk.client.MoveBack();
        talk.Run(3);
        auto& earlier = talk.client.places.front();
        Address from;
        while (earlier->Receive(from)) drawn = 0; // sent before the server knew
        for (auto& [to, datagram] : std::exchange(sent, {})) earlier->Send(to, datagram);
        talk.Run(3);
        while (auto datagram = earlier->Receive(from)) drawn += !Handshake::Read(*datagram);
    }
    CHECK(drawn == 0);
    CHECK(talk.longestSilence < 2.5);
    talk.CheckAllIsWell();
    talk.client.ClientDisconnect(); // while the eavesdropper still exists
}

namespace {
// Between the datagrams that arrive, delivers damaged copies of them, repeats earlier ones and adds pure
// noise, all from the same sender.
class NoisyTransport : public MemoryTransport {
public:
    using MemoryTransport::MemoryTransport;
    int noise = 0;

protected:
    struct NoisySocket : DatagramSocket {
        NoisyTransport& owner;
        std::unique_ptr<DatagramSocket> inner;
        Address lastFrom;
        std::vector<uint8_t> last, damaged;
        std::vector<std::vector<uint8_t>> earlier;
        std::mt19937 random{5};
        int copies = 0;

        NoisySocket(NoisyTransport& owner, std::unique_ptr<DatagramSocket> inner)
            : owner(owner), inner(std::move(inner)) {}
        int Port() const override { return inner->Port(); }
        void Send(const Address& to, Transport::Bytes datagram) override { inner->Send(to, datagram); }
        std::optional<Transport::Bytes> Receive(Address& from) override {
            if (copies > 0) {
                copies--;
                from = lastFrom;
                if (random() % 4 == 0) return damaged = earlier[random() % earlier.size()];
                owner.noise++;
                damaged = last;
                switch (random() % 3) {
                case 0: damaged[random() % damaged.size()] ^= uint8_t(1 << random() % 8); break;
                case 1: damaged.resize(random() % damaged.size()); break;
                case 2:
                    damaged.resize(random() % 1500);
                    for (uint8_t& byte : damaged) byte = uint8_t(random());
                    if (!damaged.empty()) damaged[0] %= 6;
                }
                return damaged;
            }
            auto datagram = inner->Receive(from);
            if (!datagram) return std::nullopt;
            last.assign(datagram->begin(), datagram->end());
            if (earlier.size() < 2000) earlier.push_back(last);
            lastFrom = from;
            copies = 6;
            return last;
        }
    };
    std::unique_ptr<DatagramSocket> OpenSocket(int port, std::string& error) override {
        return std::make_unique<NoisySocket>(*this, MemoryTransport::OpenSocket(port, error));
    }
};
}

TEST_CASE("noise, damaged and repeated datagrams neither open, end nor alter a connection") {
    double now = 0;
    auto clock = [&] { return now; };
    MemoryNetwork network;
    NoisyTransport host(network, clock), client(network, clock, {.delay = 0.02, .loss = 0.02});
    Notes hostNotes(host), clientNotes(client);
    Messages sent(4), expected(4);
    int arrived = 0, damaged = 0;
    host.onServerData = [&](int, Transport::Bytes message, int) {
        damaged += !Same(message, expected.Next());
        arrived++;
    };
    host.ServerStart();
    client.ClientConnect(host.Host());
    for (int i = 0; i < 3000; i++) {
        now += Frame;
        host.ServerEarlyUpdate();
        client.ClientEarlyUpdate();
        if (client.ClientConnected() && i < 1000) client.ClientSend(sent.Next(), Transport::Reliable);
        host.ServerLateUpdate();
        client.ClientLateUpdate();
        network.Exchange(now);
    }
    CHECK(host.noise + client.noise > 50000);
    CHECK(host.Dropped() + client.Dropped() >= host.noise + client.noise);
    CHECK(arrived > 900);
    CHECK(damaged == 0);
    CHECK(hostNotes.Take() == Lines{"1 connected from 10.0.0.2"});
    CHECK(clientNotes.Take() == Lines{"connected"});
}
