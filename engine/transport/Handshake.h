// How a connection begins, before its ReliableStream takes over:
//
//   client → server   Hello    a random number of the client's
//   server → client   Cookie   that number, and a cookie that only the server can make for this address
//   client → server   Connect  number and cookie; together they are the stream's key
//
// The server remembers nothing until a cookie has come back, which proves that somebody at that address wants
// to connect. So a datagram with a forged sender opens nothing. No answer is longer than its question.
#pragma once

#include "engine/transport/Datagram.h"
#include "engine/transport/KeyedHash.h"

#include <optional>

struct Handshake {
    enum Kind : uint8_t { Hello = 1, Cookie, Connect };
    static constexpr uint32_t Protocol = 0x31474745; // changes with the layout of any datagram

    Kind kind;
    uint64_t number = 0;
    uint64_t cookie = 0;

    HashKey Key() const { return {number, cookie}; }

    DatagramWriter Write() const {
        DatagramWriter out;
        out.Put(uint8_t(kind));
        out.Put(Protocol);
        out.Put(number);
        out.Put(cookie);
        return out;
    }
    static std::optional<Handshake> Read(std::span<const uint8_t> datagram) {
        DatagramReader in(datagram);
        Handshake result;
        result.kind = Kind(in.Take<uint8_t>());
        auto protocol = in.Take<uint32_t>();
        result.number = in.Take<uint64_t>();
        result.cookie = in.Take<uint64_t>();
        if (in.Failed() || !in.AtEnd() || protocol != Protocol || result.kind > Connect) return std::nullopt;
        return result;
    }
};
