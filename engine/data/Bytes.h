// Texts as bytes and vice versa, and Base64.
#pragma once

#include <cstdint>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

using Bytes = std::vector<uint8_t>;

inline std::span<const uint8_t> AsBytes(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}
inline std::string_view AsText(std::span<const uint8_t> bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// Stored or received data that isn't as it should be.
struct DataError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// The standard alphabet, padded, without line breaks. Reading accepts nothing else and throws DataError.
std::string ToBase64(std::span<const uint8_t> bytes);
Bytes FromBase64(std::string_view text);
