#include "engine/transport/KeyedHash.h"

#include <bit>
#include <cstring>

namespace {
struct State {
    uint64_t v0, v1, v2, v3;

    void Round() {
        v0 += v1, v2 += v3;
        v1 = std::rotl(v1, 13) ^ v0, v3 = std::rotl(v3, 16) ^ v2;
        v0 = std::rotl(v0, 32);
        v2 += v1, v0 += v3;
        v1 = std::rotl(v1, 17) ^ v2, v3 = std::rotl(v3, 21) ^ v0;
        v2 = std::rotl(v2, 32);
    }
    void Mix(uint64_t word) {
        v3 ^= word;
        Round(), Round();
        v0 ^= word;
    }
};
}

uint64_t KeyedHash(const HashKey& key, std::span<const uint8_t> bytes) {
    State state{key.a ^ 0x736f6d6570736575, key.b ^ 0x646f72616e646f6d, key.a ^ 0x6c7967656e657261,
                key.b ^ 0x7465646279746573};
    size_t at = 0;
    for (; at + 8 <= bytes.size(); at += 8) {
        uint64_t word;
        std::memcpy(&word, bytes.data() + at, 8);
        state.Mix(word);
    }
    // The last word: the remaining bytes, and the length in its highest byte.
    uint64_t last = uint64_t(bytes.size()) << 56;
    for (size_t i = 0; at + i < bytes.size(); i++) last |= uint64_t(bytes[at + i]) << (8 * i);
    state.Mix(last);

    state.v2 ^= 0xff;
    for (int i = 0; i < 4; i++) state.Round();
    return state.v0 ^ state.v1 ^ state.v2 ^ state.v3;
}
