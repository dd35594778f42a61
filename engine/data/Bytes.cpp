/*
 * Converts bytes to Base64 and back, three bytes to four characters of six bits each, highest bits
 * first. Both directions share one alphabet: the table for reading is computed from it at compile
 * time.
 */
#include "engine/data/Bytes.h"

#include <array>

namespace {

constexpr char Alphabet[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

// Each character's value, or 64 or more.
constexpr auto Values = [] {
    std::array<uint8_t, 256> values;
    values.fill(0xFF);
    for (uint8_t i = 0; i < 64; ++i) values[uint8_t(Alphabet[i])] = i;
    return values;
}();
}

std::string ToBase64(std::span<const uint8_t> bytes) {
    // Each started group of three takes four characters. The loop leaves the '=' where no byte is
    // left: four bytes give 8 characters, the last two of them padding.
    std::string text((bytes.size() + 2) / 3 * 4, '=');
    char* next = text.data();
    for (size_t i = 0; i < bytes.size(); i += 3, next += 4) {
        size_t left = bytes.size() - i;
        uint32_t bits = uint32_t(bytes[i]) << 16;
        if (left > 1) bits |= uint32_t(bytes[i + 1]) << 8;
        if (left > 2) bits |= bytes[i + 2];
        next[0] = Alphabet[bits >> 18];
        next[1] = Alphabet[bits >> 12 & 63];
        if (left > 1) next[2] = Alphabet[bits >> 6 & 63];
        if (left > 2) next[3] = Alphabet[bits & 63];
    }
    return text;
}

Bytes FromBase64(std::string_view text) {
    if (text.size() % 4 != 0) throw DataError("the length is not a multiple of four");
    size_t padding = text.ends_with("==") ? 2 : text.ends_with('=') ? 1 : 0;
    Bytes bytes;
    bytes.reserve(text.size() / 4 * 3);
    for (size_t i = 0; i < text.size(); i += 4) {
        bool last = i + 4 == text.size();
        uint32_t bits = 0;
        for (size_t j = 0; j < 4; ++j) {
            // Only the counted '=' at the very end stand for zero bits. Elsewhere they are looked
            // up like other characters and refused, as in "====".
            bool padded = last && j >= 4 - padding;
            uint8_t value = padded ? 0 : Values[uint8_t(text[i + j])];
            if (value >= 64) throw DataError("a character that does not belong there");
            bits = bits << 6 | value;
        }
        // "Zg==" has the values 25 and 32, so the top eight of the 24 bits are 102, an "f".
        for (size_t j = 0; j < (last ? 3 - padding : 3); ++j) bytes.push_back(uint8_t(bits >> (16 - 8 * j)));
    }
    return bytes;
}
