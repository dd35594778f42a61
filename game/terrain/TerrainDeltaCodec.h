// Large arrays as compact text for saves: little-endian, deflated, Base64. The text doesn't contain its length: the
// reader knows how much to expect, and anything else is refused and logged. Safe to use from any thread.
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
