// How a stream deals with a peer that has its key and sends nonsense, and the small parts it is made of.
#include "engine/transport/KeyedHash.h"
#include "engine/transport/ReliableStream.h"
#include "engine/transport/Uri.h"

#include <cstring>
#include <doctest/doctest.h>
#include <random>

TEST_CASE("sealed nonsense from the peer itself does no harm") {
    std::mt19937 random(3);
    const Key256 toVictim{1}, toPeer{2};
    size_t most = 0;
    int refused = 0, unread = 0;
    for (int round = 0; round < 500; round++) {
        // Two streams are talking. Every datagram arrives, and then again with some bytes altered and a
        // proper seal.
        double now = 5;
        ReliableStream victim(toPeer, toVictim, now, 30), peer(toVictim, toPeer, now, 30);
        MessageSeal seal(toVictim);
        uint64_t last = 0;
        auto sealed = [&](const std::vector<uint8_t>& frames) {
            std::vector<uint8_t> datagram(9 + frames.size() + MessageSeal::Size);
            datagram[0] = ReliableStream::DatagramKind;
            std::memcpy(&datagram[1], &++last, 8);
            seal.Seal(last, frames, std::span(datagram).subspan(9));
            return datagram;
        };
        auto deliver = [&](ReliableStream::Bytes datagram) {
            uint64_t number;
            std::memcpy(&number, &datagram[1], 8);
            std::vector<uint8_t> frames(datagram.size() - 9 - MessageSeal::Size);
            unread += !seal.Open(number, datagram.subspan(9), frames);
            victim.Receive(sealed(frames), now);
            for (unsigned i = random() % 4; i > 0; i--) frames[random() % frames.size()] = uint8_t(random());
            if (random() % 4 == 0) frames.resize(random() % frames.size());
            refused += !victim.Receive(sealed(frames), now);
        };
        std::vector<uint8_t> message(random() % 20000);
        for (int step = 0; step < 20; step++, now += 0.02) {
            peer.Send(message, 0);
            peer.Send({}, 1);
            victim.Send(message, 0);
            peer.Flush(now, deliver);
            victim.Flush(now, [&](auto datagram) { peer.Receive(datagram, now); });
            most = std::max(most, victim.TakeInbox().bytes.size());
        }
    }
    CHECK(unread == 0);
    CHECK(refused > 1000);
    CHECK(most < 4 << 20);
}

TEST_CASE("a connection to a peer that accepts nothing ends before memory runs out") {
    ReliableStream stream({1}, {2}, 0, 30);
    std::vector<uint8_t> message(ReliableStream::LargestReliable);
    int sent = 0;
    for (; !stream.Ended() && sent < 1000; sent++) stream.Send(message, 0);
    CHECK(sent == 128);
    CHECK(stream.Fault() == "the other side took nothing while 64 MB were waiting for it");
}

TEST_CASE("the hash of cookies is the published one") {
    std::vector<uint8_t> text(15);
    for (size_t i = 0; i < text.size(); i++) text[i] = uint8_t(i);
    CHECK(KeyedHash({0x0706050403020100, 0x0f0e0d0c0b0a0908}, text) == 0xa129ca6149be45e5);
}

TEST_CASE("addresses as text") {
    CHECK(Uri::Parse("kcp://10.0.0.1:7777") == Uri{"kcp", "10.0.0.1", 7777});
    CHECK(Uri::Parse("kcp://my-pc/")->Text() == "kcp://my-pc");
    for (const char* bad :
         {"", "my-pc", "://x", "kcp://", "kcp://:1", "kcp://x:", "kcp://x:99999", "kcp://x:7a"}) {
        CAPTURE(bad);
        CHECK(!Uri::Parse(bad));
    }
}
