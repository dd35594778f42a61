// Real sockets, on this computer's own network.
#include "engine/base/Log.h"
#include "engine/transport/LanBroadcast.h"
#include "engine/transport/LocalNetwork.h"
#include "engine/transport/UdpTransport.h"

#include <chrono>
#include <cstring>
#include <doctest/doctest.h>
#include <fmt/format.h>
#include <thread>
#include <unistd.h>

namespace {
double RealTime() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

template <class Step>
bool RunUntil(double seconds, Step step) {
    for (double end = RealTime() + seconds; RealTime() < end;) {
        if (step()) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    return false;
}
}

TEST_CASE("two UDP transports talk to each other") {
    UdpTransport host(RealTime), client(RealTime);
    host.port = 0;
    host.ServerStart();
    REQUIRE(host.ServerActive());
    CHECK(host.ServerUri() == Uri{"kcp", "localhost", host.ServerPort()});

    std::string clientAddress;
    int count = 0, outOfOrder = 0;
    size_t largest = 0;
    host.onServerConnected = [&](int id, const std::string&) {
        clientAddress = host.ServerGetClientAddress(id);
        host.ServerTrust(id);
    };
    host.onServerData = [&](int id, Transport::Bytes message, int channel) {
        host.ServerSend(id, message, channel); // back to the sender
    };
    client.onClientData = [&](Transport::Bytes message, int) {
        int number;
        std::memcpy(&number, message.data(), sizeof number);
        outOfOrder += number != count++;
        largest = std::max(largest, message.size());
    };
    auto step = [&] {
        client.ClientEarlyUpdate(), host.ServerEarlyUpdate();
        client.ClientLateUpdate(), host.ServerLateUpdate();
    };
    // Computers with a cable and Wi-Fi have two addresses, and prefer one to send from.
    client.ClientConnect(Uri{"kcp", "127.0.0.2", host.ServerPort()});
    REQUIRE(RunUntil(5, [&] { return step(), client.ClientConnected() && !clientAddress.empty(); }));
    CHECK(clientAddress == "127.0.0.1");

    // Thousands of small messages in one frame, then a large one.
    for (int i = 0; i < 20000; i++) {
        client.ClientSend({reinterpret_cast<uint8_t*>(&i), sizeof i}, Transport::Reliable);
    }
    std::vector<uint8_t> message(Transport::LargestMessage);
    int number = 20000;
    std::memcpy(message.data(), &number, sizeof number);
    client.ClientSend(message, Transport::Reliable);
    CHECK(RunUntil(10, [&] { return step(), count == 20001; }));
    CHECK(outOfOrder == 0);
    CHECK(largest == Transport::LargestMessage);
}

TEST_CASE("strangers from one address don't fill the server") {
    UdpTransport host(RealTime);
    host.port = 0;
    host.ServerStart();
    int connected = 0;
    host.onServerConnected = [&](auto&&...) { ++connected; };
    std::vector<std::unique_ptr<UdpTransport>> strangers;
    for (int i = 0; i < 12; ++i) {
        strangers.push_back(std::make_unique<UdpTransport>(RealTime));
        strangers.back()->ClientConnect(Uri{"kcp", "localhost", host.ServerPort()});
    }
    RunUntil(0.3, [&] {
        for (auto& stranger : strangers) stranger->ClientEarlyUpdate(), stranger->ClientLateUpdate();
        host.ServerEarlyUpdate(), host.ServerLateUpdate();
        return false;
    });
    CHECK(connected == 6);
}

TEST_CASE("a second server on the same port is told what to do") {
    UdpTransport first(RealTime), second(RealTime);
    first.port = 0;
    first.ServerStart();
    second.port = first.ServerPort();
    std::string reason;
    second.onServerError = [&](int, const std::string& text) { reason = text; };
    LogListener quiet([](auto&&...) {});
    second.ServerStart();
    CHECK(!second.ServerActive());
    CHECK(reason ==
          fmt::format("UDP port {} is in use. Another game on this computer may be hosting: end it first",
                      second.port));
}

TEST_CASE("a computer that has only an IPv6 address isn't called unknown") {
    UdpTransport client(RealTime);
    std::optional<ClientFault> fault;
    client.onClientError = [&](ClientFault why, auto&&...) { fault = why; };
    client.ClientConnect(Uri{"kcp", "no-such-name.invalid"});
    CHECK(fault == ClientFault::UnknownName);
    client.ClientConnect(Uri{"kcp", "::1"});
    CHECK(fault == ClientFault::OnlyIpv6);
}

TEST_CASE("a broadcast reaches everyone listening on its port, and can be answered") {
    const int port = 20000 + getpid() % 10000; // other runs of this test have their own
    std::string error;
    LanBroadcast asker, first, second;
    REQUIRE(asker.Open(0, error));
    REQUIRE(first.Open(port, error));
    REQUIRE(second.Open(port, error));
    CHECK(asker.Send("127.255.255.255", port, std::vector<uint8_t>{1, 2, 3}) == "");
    CHECK(asker.Send("not an address", port, {}) == "'not an address' is not an IP address");

    for (LanBroadcast* listener : {&first, &second}) {
        std::optional<LanBroadcast::Datagram> question, answer;
        REQUIRE(RunUntil(2, [&] { return (question = listener->Receive()).has_value(); }));
        CHECK(question->bytes.size() == 3);
        CHECK(listener->Send(question->address, question->port, std::vector<uint8_t>{4}) == "");
        REQUIRE(RunUntil(2, [&] { return (answer = asker.Receive()).has_value(); }));
        CHECK(answer->bytes[0] == 4);
    }
}

TEST_CASE("this computer knows its network") {
    CHECK(InterfaceAddress{"10.1.2.3", "255.255.0.0"}.Broadcast() == "10.1.255.255");
    auto own = ResolveHost("localhost");
    REQUIRE(own);
    CHECK(own->front() == "127.0.0.1");
    CHECK(!ResolveHost("no-such-name.invalid"));
    bool hasLoopback = false;
    for (auto& network : NetworkInterfaces()) {
        hasLoopback |= network.isLoopback && network.isUp && network.addresses[0].address == "127.0.0.1";
    }
    CHECK(hasLoopback);
}
