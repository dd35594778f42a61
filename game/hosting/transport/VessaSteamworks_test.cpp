// Both kinds of connections over the players' platform, and what happens when they fail.
#include "game/hosting/transport/VessaSteamworks.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/services/SharedPlatform.h"
#include "engine/testing/TemporaryFolder.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/hosting/SteamLobby.h"
#include "game/hosting/transport/SendBacklog.h"
#include "game/services/SteamManager.h"

#include <doctest/doctest.h>

namespace {

// A program with nothing but the transport. `told` is what it reported, in short.
struct End {
    Peer peer{{}};
    VessaSteamworks* transport = nullptr;
    std::string told, log;
    // This and the callbacks below capture `this`, so an End must not move. Line therefore keeps
    // both of them behind pointers.
    LogListener::Function listener = [this](LogLevel, std::string_view text) {
        log += std::string(text) + "\n";
    };

    // Runs a function as this program: its peer is the current one and its log lines are collected
    // only while the call lasts. Two programs share this process, so whatever looks up the current
    // platform or another per-program object has to go through here.
    template <class Function>
    auto Do(Function&& function) {
        LogListener listens(listener);
        Peer::Scope scope(peer);
        return function();
    }

    End(const std::string& folder, bool nextGen) {
        Do([&] {
            PlayersPlatform::Install(std::make_unique<SharedPlatform>(folder));
            peer.Start();
            REQUIRE(SteamManager::Initialized());
            // ServerStart reads maxConnections from the network manager, so there has to be one.
            GameObject::Create("network").Add<MyNetworkManager>();
            transport = &GameObject::Create("transport").Add<VessaSteamworks>();
        });
        VessaSteamworks& t = *transport;
        t.UseNextGenSteamNetworking = nextGen;
        t.onClientConnected = [this] { told += "connected "; };
        t.onClientDisconnected = [this] { told += "disconnected "; };
        t.onClientData = [this](auto data, int channel) { Hear("", data, channel); };
        t.onServerConnected = [this](int id, const std::string&) {
            told += fmt::format("{}:connected ", id);
        };
        t.onServerDisconnected = [this](int id) { told += fmt::format("{}:disconnected ", id); };
        t.onServerData = [this](int id, auto data, int channel) {
            Hear(fmt::format("{}:", id), data, channel);
        };
    }
    // "egg" from connection 1 on channel 0 becomes "1:egg/0 ". On the client's side the part
    // before the text is empty.
    void Hear(const std::string& from, std::span<const uint8_t> data, int channel) {
        told += fmt::format("{}{}/{} ", from, std::string(data.begin(), data.end()), channel);
    }
    // Receives, steps the program by 0.02 seconds, then flushes, so 50 frames make one second. The
    // tests below count their waiting times in these.
    void Frame() {
        Do([&] {
            transport->ClientEarlyUpdate(), transport->ServerEarlyUpdate();
            peer.Frame(0.02);
            transport->ClientLateUpdate(), transport->ServerLateUpdate();
        });
    }
    SharedPlatform& Platform() {
        return *Do([] { return static_cast<SharedPlatform*>(&PlayersPlatform::Current()); });
    }
    // Empties what it returns, so each check sees only what happened since the one before.
    std::string Told() { return std::exchange(told, ""); }
};

// A host and a guest who share one platform folder, with a lobby opened by a third user. After
// construction the host is a member and its server is running, but the guest is in the lobby only
// once a test calls Enter for it.
struct Line {
    TemporaryFolder folder{"line"};
    std::unique_ptr<End> host, guest;
    uint64_t lobby = 0;

    explicit Line(bool nextGen) {
        host = std::make_unique<End>(folder.path, nextGen);
        guest = std::make_unique<End>(folder.path, nextGen);
        host->Do([&] { // somebody else has opened it
            REQUIRE(_other.Start());
            _other.lobbyCreated.AddStatic(this, [this](auto, uint64_t made) { lobby = made; });
            _other.CreateLobby(LobbyType::Public, 4);
            // The callback has to have stored the lobby's id by the end of this, because Enter
            // below joins with it.
            _other.Pump();
        });
        Enter(*host);
        // IsInvited asks this object who is a member. The lobby was opened by someone else, so its
        // id is set by hand.
        host->Do([&] { SteamLobby::Instance()->currentLobbyID = lobby; });
        host->Do([&] { host->transport->ServerStart(); });
    }
    void Enter(End& end) {
        end.Do([&] { end.Platform().JoinLobby(lobby); });
        Run();
    }
    void Run(int frames = 10) {
        // The host goes first in each round, so what it flushes can reach the guest in the same
        // round, and an answer can reach the host in the next.
        for (int i = 0; i < frames; ++i) host->Frame(), guest->Frame();
    }
    void Connect() {
        // The address is the host's user id as text. The frames that follow let the attempt
        // succeed or fail before the caller checks it.
        guest->Do([&] { guest->transport->ClientConnect(std::to_string(host->Platform().User())); });
        Run();
    }
    static std::vector<uint8_t> Bytes(std::string_view text) { return {text.begin(), text.end()}; }

private:
    SharedPlatform _other{folder.path};
};
}

TEST_CASE("members of a lobby connect either way, talk on both channels, and disconnect") {
    for (bool nextGen : {true, false}) {
        CAPTURE(nextGen);
        Line line(nextGen);
        End &host = *line.host, &guest = *line.guest;
        line.Connect();
        CHECK(host.Told() == ""); // not in the lobby

        // The refused client has to go first: while one without an Error is held, ClientConnect
        // only logs. Whatever the refusal reported is thrown away by Told below.
        guest.Do([&] { guest.transport->ClientDisconnect(); });
        line.Enter(guest);
        guest.Told();
        line.Connect();
        CHECK(guest.Told() == "connected ");
        CHECK(host.Told() == "1:connected ");
        CHECK(host.Do([&] { return host.transport->ServerGetClientAddress(1); }) ==
              std::to_string(guest.Platform().User()));

        guest.Do([&] { guest.transport->ClientSend(Line::Bytes("egg"), 0); });
        host.Do([&] { host.transport->ServerSend(1, Line::Bytes("shell"), 1); });
        host.Do([&] { host.transport->ServerSend(9, Line::Bytes("nobody"), 0); }); // has no effect
        line.Run();
        CHECK(host.Told() == "1:egg/0 ");
        CHECK(guest.Told() == "shell/1 ");

        // The last message arrives, and each end is told once that it is over.
        host.Do([&] {
            host.transport->ServerSend(1, Line::Bytes("bye"), 0);
            host.transport->ServerDisconnect(1);
        });
        line.Run();
        CHECK(host.Told() == "1:disconnected ");
        CHECK(guest.Told() == "bye/0 disconnected ");
        guest.Do([&] { guest.transport->ClientDisconnect(); });
        line.Connect();
        // The same user gets a new number, since 1 is not used again.
        CHECK(host.Told() == "2:connected ");
        guest.Do([&] { guest.transport->ClientDisconnect(); });
        line.Run();
        CHECK(host.Told() == "2:disconnected ");
        // One "disconnected" only: the ClientDisconnect before the second connection came after
        // the host had already ended the first, and must not report that again.
        CHECK(guest.Told() == "connected disconnected ");
    }
}

TEST_CASE("players who lost their connection take their old place again, and are told if there is no host") {
    Line line(true);
    End &host = *line.host, &guest = *line.guest;
    line.Enter(guest);
    line.Connect();
    host.Told();

    // The guest's game has crashed, and the old connection isn't known to be dead yet.
    guest.Do([&] { REQUIRE(guest.Platform().Connect(host.Platform().User(), {}) != 0); });
    line.Run();
    // The second link was opened on the platform directly, past the guest's transport. The host
    // sees the same user again, so it ends connection 1 before it welcomes 2, while the guest's
    // transport only hears that its own link is over.
    CHECK(host.Told() == "1:disconnected 2:connected ");
    CHECK(guest.Told() == "connected disconnected ");

    host.Do([&] { host.transport->ServerStop(); });
    line.Run();
    CHECK(host.Told() == ""); // disconnects aren't reported one by one when the whole server stops
    // An empty text, another transport's address, user 0 and an id that isn't the host's. Each has
    // to report exactly one disconnect and leave a client that the next attempt may replace;
    // otherwise that attempt would only log, and Told would be empty.
    for (const char* nobody : {"", "kcp://10.0.0.1", "0", "70000000000000099"}) {
        guest.Do([&] { guest.transport->ClientConnect(nobody); });
        line.Run();
        CHECK(guest.Told() == "disconnected ");
        CHECK(!guest.Do([&] { return guest.transport->ClientConnected(); }));
    }
    // Needs no Do, since the scheme is checked before the platform is looked up.
    CHECK_THROWS_AS(guest.transport->ClientConnect(Uri{"kcp", "10.0.0.1"}), std::invalid_argument);
}

TEST_CASE("clients that connect but never introduce themselves to the session are disconnected") {
    for (bool nextGen : {true, false}) {
        CAPTURE(nextGen);
        Line line(nextGen);
        End &host = *line.host, &guest = *line.guest;
        line.Enter(guest);
        line.Connect();
        // 700 frames are 14 seconds, and the 10 frames in Connect add 0.2, which is still short of
        // the 15 that a stranger gets.
        line.Run(14 * 50);
        CHECK(host.Told() == "1:connected ");
        // Now 16.2 seconds have passed, so the host has given up on the guest.
        line.Run(2 * 50);
        CHECK(host.Told() == "1:disconnected ");
        guest.Do([&] { guest.transport->ClientDisconnect(); });
        line.Connect();
        // Takes connection 2 off the list of strangers, so the 16 seconds below don't end it.
        host.transport->ServerTrust(2);
        line.Run(16 * 50);
        CHECK(host.Told() == "2:connected ");
    }
}

TEST_CASE("a burst larger than any buffer arrives complete and in order") {
    Line line(true);
    End &host = *line.host, &guest = *line.guest;
    line.Enter(guest);
    line.Connect();
    int sent = 40, received = 0;
    guest.transport->onClientData = [&](auto data, int) {
        // Byte 7 carries the message's number, so a lost, doubled or swapped message fails here.
        // The size is compared first, and a message of the wrong size isn't counted.
        CHECK((data.size() == size_t(Transport::LargestMessage) && data[7] == received++));
    };
    std::vector<uint8_t> message(Transport::LargestMessage);
    host.Do([&] {
        for (int i = 0; i < sent; ++i) message[7] = uint8_t(i), host.transport->ServerSend(1, message, 0);
    });
    // Shows that the buffer really overflowed; without that, the test could pass and never use the
    // backlog.
    CHECK(host.log.find("send buffer full") != std::string::npos);
    // The limit on rounds turns a lost message into a failed check instead of an endless loop.
    for (int i = 0; i < 1000 && received < sent; ++i) line.Run(1);
    CHECK(received == sent);
    CHECK(host.log.find("send backlog drained") != std::string::npos);
}

TEST_CASE("no message is larger than the platform accepts") {
    struct : PlayersPlatform {
        size_t largest = 0;
        PlatformResult Send(uint32_t, std::span<const uint8_t> message, bool) override {
            largest = std::max(largest, message.size());
            return PlatformResult::Ok;
        }
    } platform;
    Peer peer{{}};
    Peer::Scope scope(peer);
    VessaSteamworks& transport = GameObject::Create("transport").Add<VessaSteamworks>();
    for (int channel : {Transport::Reliable, Transport::Unreliable}) {
        std::vector<uint8_t> full(size_t(transport.GetMaxPacketSize(channel)));
        CHECK(SendBacklog().SendOrHold(platform, 1, full, channel) == PlatformResult::Ok);
    }
    // GetMaxPacketSize leaves one byte free and SendOrHold adds the channel in it, so
    // LargestMessage - 1 + 1 is exactly the largest size. A smaller result would mean wasted room,
    // a larger one a message that is too big.
    CHECK(platform.largest == size_t(Transport::LargestMessage));
}

namespace {
// A link with room for this many more messages.
struct Narrow : PlayersPlatform {
    // Counts messages, not bytes. At 0 the link answers LimitExceeded, which the backlog takes as
    // a full buffer.
    int room = 0;
    std::string sent;
    PlatformResult Send(uint32_t, std::span<const uint8_t> message, bool isReliable) override {
        if (room == 0) return PlatformResult::LimitExceeded;
        --room;
        // First letter, channel from the last byte, and "!" if reliable: "a" on channel 0 is
        // written as "a0! ", "now" on channel 1 as "n1 ".
        sent += fmt::format("{}{}{}", char(message[0]), message.back(), isReliable ? "! " : " ");
        return PlatformResult::Ok;
    }
};
}

TEST_CASE("reliable messages wait for room in order, others are lost, and nobody waits for ever") {
    Peer peer{{}};
    Peer::Scope scope(peer);
    Narrow line;
    SendBacklog backlog;
    auto send = [&](const char* text, int channel) {
        return backlog.SendOrHold(line, 1, Line::Bytes(text), channel);
    };
    std::string log;
    LogListener listener([&](LogLevel, std::string_view text) { log += std::string(text) + "\n"; });

    line.room = 1;
    // "a" takes the only room, and "b" and "c" are held. Being held counts as Ok for the sender,
    // and so does the loss of the unreliable message below.
    for (const char* text : {"a", "b", "c"}) CHECK(send(text, 0) == PlatformResult::Ok);
    CHECK(send("lost", 1) == PlatformResult::Ok);
    line.room = 2;
    // An unreliable message doesn't queue: it passes "b" and "c" and uses one of the two places.
    // "d" is held although one place is left, or it would overtake them.
    CHECK(send("now", 1) == PlatformResult::Ok);
    CHECK(send("d", 0) == PlatformResult::Ok); // after those that are waiting
    CHECK(line.sent == "a0! n1 ");
    CHECK(backlog.Drain(line, 1) == PlatformResult::Ok);
    // The remaining place went to "b", so "c" and "d" still wait.
    CHECK(backlog.Count() == 2);
    line.room = 9;
    CHECK(backlog.Drain(line, 1) == PlatformResult::Ok);
    CHECK(line.sent == "a0! n1 b0! c0! d0! ");
    // The peak is "b", "c" and "d" together, whose three bytes round down to 0 KB.
    CHECK(log.find("(peak 3 message(s), 0 KB)") != std::string::npos);

    line.room = 0;
    std::vector<uint8_t> full = std::vector<uint8_t>(SendBacklog::BACKLOG_LIMIT_BYTES);
    // Exactly the limit may still be held, as the channel byte isn't counted. The single byte of
    // "x" then goes over it.
    CHECK(backlog.SendOrHold(line, 1, full, 0) == PlatformResult::Ok);
    CHECK(send("x", 0) == PlatformResult::LimitExceeded);
}
