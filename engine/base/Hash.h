// Hashes that are the same on every machine and build, for seeds, message ids and saved names.
#pragma once

#include <cstdint>
#include <string_view>

constexpr uint32_t Fnv1a32(std::string_view bytes, uint32_t hash = 2166136261u) {
    for (char byte : bytes) hash = (hash ^ uint8_t(byte)) * 16777619u;
    return hash;
}

// Hashes each UTF-16 unit as a whole. The same as above for ASCII.
constexpr uint32_t Fnv1a32(std::u16string_view units, uint32_t hash = 2166136261u) {
    for (char16_t unit : units) hash = (hash ^ unit) * 16777619u;
    return hash;
}

constexpr uint64_t Fnv1a64(std::string_view bytes, uint64_t hash = 14695981039346656037u) {
    for (char byte : bytes) hash = (hash ^ uint8_t(byte)) * 1099511628211u;
    return hash;
}

// Spreads each bit over all others, so that neighbouring numbers become unrelated.
constexpr uint32_t MixBits(uint32_t x) {
    x = (x ^ x >> 16) * 0x7FEB352Du;
    x = (x ^ x >> 15) * 0x846CA68Bu;
    return x ^ x >> 16;
}
