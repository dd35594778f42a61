// How a connection begins, before its ReliableStream takes over:
//
//   client → server   Hello    the client's public key
//   server → client   Cookie   the same, and a cookie that only the server can make for this key and address
//   client → server   Connect  both again
//   server → client   Welcome  the server's public key, the cookie, and proof that both ends have the same LineKeys
//
// Both make new keys for each connection. The server remembers nothing and computes no keys until a cookie
// has come back, which proves that somebody at that address wants to connect. So a datagram with a forged
// sender opens nothing. No answer is longer than its question.
//
// A client that gets no more answers from its server may have another address now: it left the Wi-Fi for a
// cable, or a router gave it a new port. It says hello again and connects with the new cookie and, as only it
// can, a proof that the line is its own. Until then, everything still goes to the old address. So whoever
// passes its datagrams on from elsewhere draws nothing there.
#pragma once

#include "engine/data/Crypto.h"
#include "engine/transport/Datagram.h"

#include <algorithm>
#include <optional>

struct Handshake {
    enum Kind : uint8_t { Hello = 1, Cookie, Connect, Welcome };
    static constexpr uint32_t Protocol = 0x32474745; // changes with the layout of any datagram

    Kind kind;
    Key256 key{};
    uint64_t cookie = 0;
    uint64_t proof = 0; // of a client only if it is already connected

    DatagramWriter Write() const {
        DatagramWriter out;
        out.Put(uint8_t(kind));
        out.Put(Protocol);
        out.Put(key);
        out.Put(cookie);
        out.Put(proof);
        return out;
    }
    static std::optional<Handshake> Read(std::span<const uint8_t> datagram) {
        DatagramReader in(datagram);
        Handshake result;
        result.kind = Kind(in.Take<uint8_t>());
        auto protocol = in.Take<uint32_t>();
        std::ranges::copy(in.Take(result.key.size()), result.key.begin());
        result.cookie = in.Take<uint64_t>();
        result.proof = in.Take<uint64_t>();
        if (in.Failed() || !in.AtEnd() || protocol != Protocol || result.kind > Welcome) return std::nullopt;
        return result;
    }
};
