// Large arrays as compact text that can stand in a save: little-endian, deflated, Base64. The text does not
// tell its length: whoever reads it knows how much there must be, and anything else is refused and logged.
// Any thread may use these.
#pragma once

#include "engine/data/Bytes.h"

#include <optional>
#include <string>

namespace TerrainDeltaCodec {
std::string Pack(std::span<const uint32_t> values);
std::string Pack(const Bytes& raw);
Bytes Compress(std::span<const uint8_t> raw);

std::optional<std::vector<uint32_t>> Unpack(std::string_view packed, int expectedCount);
std::optional<Bytes> UnpackBytes(std::string_view packed, int64_t expectedLength);
std::optional<Bytes> Decompress(std::span<const uint8_t> compressed, int64_t expectedLength);
}
