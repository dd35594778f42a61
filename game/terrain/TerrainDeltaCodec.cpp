#include "game/terrain/TerrainDeltaCodec.h"

#include "engine/base/Log.h"
#include "engine/data/Deflate.h"
#include "engine/jobs/Workers.h"

#include <algorithm>
#include <bit>
#include <cstring>

static_assert(std::endian::native == std::endian::little);

namespace TerrainDeltaCodec {

std::string Pack(std::span<const uint32_t> values) {
    if (values.empty()) return "";
    return ToBase64(Compress({reinterpret_cast<const uint8_t*>(values.data()), values.size_bytes()}));
}

std::string Pack(const Bytes& raw) { return raw.empty() ? "" : ToBase64(Compress(raw)); }

Bytes Compress(std::span<const uint8_t> raw) {
    constexpr size_t PartSize = 1 << 15;
    std::vector<Bytes> parts(std::max<size_t>((raw.size() + PartSize - 1) / PartSize, 1));
    ParallelFor(int(parts.size()), [&](int i) {
        size_t first = size_t(i) * PartSize;
        parts[size_t(i)] = DeflatePart(raw, first, std::min(PartSize, raw.size() - first));
    });
    Bytes packed;
    for (const Bytes& part : parts) packed.insert(packed.end(), part.begin(), part.end());
    return packed;
}

std::optional<std::vector<uint32_t>> Unpack(std::string_view packed, int expectedCount) {
    if (expectedCount < 1 || packed.empty()) return {};
    auto bytes = UnpackBytes(packed, int64_t(expectedCount) * 4);
    if (!bytes) return {};
    std::vector<uint32_t> values(static_cast<size_t>(expectedCount));
    std::memcpy(values.data(), bytes->data(), bytes->size());
    return values;
}

std::optional<Bytes> UnpackBytes(std::string_view packed, int64_t expectedLength) {
    if (expectedLength < 1 || packed.empty()) return {};
    Bytes compressed;
    try {
        compressed = FromBase64(packed);
    } catch (const DataError& error) {
        LogError("[TerrainDeltaCodec] Terrain payload bad Base64: {}", error.what());
        return {};
    }
    return Decompress(compressed, expectedLength);
}

std::optional<Bytes> Decompress(std::span<const uint8_t> compressed, int64_t expectedLength) {
    // Deflate compresses by a thousand to one at best, so don't allocate memory for the impossible.
    bool plausible = expectedLength / 1100 <= int64_t(compressed.size());
    try {
        Bytes bytes(plausible ? static_cast<size_t>(expectedLength) : 0);
        size_t length = Inflate(compressed, bytes);
        if (plausible && length == bytes.size()) return bytes;
        LogError("[TerrainDeltaCodec] Terrain payload is {} bytes, expected {}", length, expectedLength);
    } catch (const DataError& error) {
        LogError("[TerrainDeltaCodec] Terrain payload decompress failed: {}", error.what());
    }
    return {};
}
}
