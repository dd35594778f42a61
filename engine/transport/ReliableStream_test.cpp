// What a stream does with a peer that holds its key and sends nonsense, and the small parts it is made of.
#include "engine/transport/ReliableStream.h"
#include "engine/transport/Uri.h"

#include <cstring>
#include <doctest/doctest.h>
#include <random>

TEST_CASE("sealed nonsense from the peer itself does no harm") {
    std::mt19937 random(3);
    HashKey key{1, 2};
    size_t most = 0;
    int refused = 0;
    for (int round = 0; round < 500; round++) {
        // Two streams talk. Every datagram arrives, and again with some bytes altered and a proper seal.
        double now = 5;
        ReliableStream victim(key, now, 30), peer(key, now, 30);
        auto deliver = [&](ReliableStream::Bytes datagram) {
            victim.Receive(datagram, now);
            std::vector<uint8_t> altered(datagram.begin(), datagram.end());
            altered[11] ^= 0xff; // another time stamp, or it counts as a copy and goes unread
            for (unsigned i = random() % 4; i > 0; i--) {
                altered[9 + random() % (altered.size() - 9)] = uint8_t(random());
            }
            if (random() % 4 == 0) altered.resize(9 + random() % (altered.size() - 9));
            uint64_t seal = KeyedHash(key, ReliableStream::Bytes(altered).subspan(9));
            std::memcpy(altered.data() + 1, &seal, sizeof seal);
            refused += !victim.Receive(altered, now);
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
    CHECK(refused > 1000);
    CHECK(most < 4 << 20);
}

TEST_CASE("a peer that takes nothing ends the connection before memory runs out") {
    ReliableStream stream({1, 2}, 0, 30);
    std::vector<uint8_t> message(ReliableStream::LargestReliable);
    int sent = 0;
    for (; !stream.Ended() && sent < 1000; sent++) stream.Send(message, 0);
    CHECK(sent == 128);
    CHECK(stream.Fault() == "the other side took nothing while 64 MB were waiting for it");
}

TEST_CASE("the seal is the published hash") {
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
