/*
 * Converts IPv4 addresses between dotted text and a number with the first part in its highest
 * byte.
 */
#include "engine/transport/DatagramSocket.h"

#include <charconv>
#include <fmt/format.h>

std::string Address::Host() const {
    return fmt::format("{}.{}.{}.{}", ip >> 24, ip >> 16 & 255, ip >> 8 & 255, ip & 255);
}

std::optional<uint32_t> Address::ParseIp(std::string_view text) {
    uint32_t ip = 0;
    const char* at = text.data();
    const char* end = at + text.size();
    for (int i = 0; i < 4; i++) {
        if (i > 0 && (at == end || *at++ != '.')) return std::nullopt;
        uint8_t part = 0;
        // `part` is one byte, so 256 is out of range and fails, as does a missing number.
        auto [next, error] = std::from_chars(at, end, part);
        if (error != std::errc()) return std::nullopt;
        ip = ip << 8 | part;
        at = next;
    }
    if (at != end) return std::nullopt;
    return ip;
}
