// A short hash that only holders of the key can compute (SipHash-2-4): it seals datagrams, so that stray,
// damaged and forged ones can be told from a peer's own.
#pragma once

#include <cstdint>
#include <span>

struct HashKey {
    uint64_t a = 0, b = 0;
    bool operator==(const HashKey&) const = default;
};

uint64_t KeyedHash(const HashKey& key, std::span<const uint8_t> bytes);
