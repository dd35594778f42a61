#include "engine/data/Wire.h"

#include <bit>
#include <cmath>
#include <cstring>
#include <fmt/format.h>

static_assert(std::endian::native == std::endian::little, "the wire format is written as memory holds it");

namespace {
constexpr size_t MaxText = 65534;
constexpr size_t MaxCount = 16777216;
}

void WireWriter::VarUint(uint64_t value) {
    if (value <= 240) {
        Byte(uint8_t(value));
    } else if (value <= 2287) {
        Byte(uint8_t(241 + ((value - 240) >> 8)));
        Byte(uint8_t(value - 240));
    } else if (value <= 67823) {
        Byte(249);
        Byte(uint8_t((value - 2288) >> 8));
        Byte(uint8_t(value - 2288));
    } else {
        int size = 3;
        while (size < 8 && value >> (8 * size)) ++size;
        Byte(uint8_t(247 + size));
        Fixed(&value, size_t(size));
    }
}

void WireWriter::Text(std::string_view text) {
    if (text.size() > MaxText)
        throw WireError(fmt::format("a text of {} bytes is longer than {}", text.size(), MaxText));
    Fixed16(uint16_t(text.size() + 1));
    Fixed(text.data(), text.size());
}

void WireWriter::Count(size_t count) {
    if (count > MaxCount)
        throw WireError(fmt::format("a list of {} elements is longer than {}", count, MaxCount));
    VarUint(count + 1);
}

void WireWriter::ByteArray(std::span<const uint8_t> value) {
    VarUint(value.size() + 1);
    Raw(value);
}

const uint8_t* WireReader::Take(size_t size) {
    if (size > Remaining())
        throw WireError(fmt::format("{} bytes are missing at the end", size - Remaining()));
    const uint8_t* taken = _at;
    _at += size;
    return taken;
}

uint64_t WireReader::VarUint() {
    uint64_t first = Byte();
    if (first <= 240) return first;
    if (first <= 248) return 240 + 256 * (first - 241) + Byte();
    if (first == 249) {
        const uint8_t* next = Take(2);
        return 2288 + 256 * uint64_t(next[0]) + next[1];
    }
    size_t size = size_t(first - 247);
    uint64_t value = 0;
    std::memcpy(&value, Take(size), size);
    return value;
}

template <class Number>
static Number Checked(Number value) {
    if (!(std::abs(value) <= Number(WireReader::LargestNumber)))
        throw WireError("a number that is infinite, NaN or too large");
    return value;
}

float WireReader::Float() {
    float value;
    std::memcpy(&value, Take(4), 4);
    return Checked(value);
}

double WireReader::Double() {
    double value;
    std::memcpy(&value, Take(8), 8);
    return Checked(value);
}

uint16_t WireReader::Fixed16() {
    uint16_t value;
    std::memcpy(&value, Take(2), 2);
    return value;
}

uint32_t WireReader::Fixed32() {
    uint32_t value;
    std::memcpy(&value, Take(4), 4);
    return value;
}

uint64_t WireReader::Fixed64() {
    uint64_t value;
    std::memcpy(&value, Take(8), 8);
    return value;
}

std::string WireReader::Text() {
    size_t count = Fixed16();
    if (count == 0) return {};
    return {reinterpret_cast<const char*>(Take(count - 1)), count - 1};
}

size_t WireReader::Count() {
    uint64_t count = VarUint();
    if (count == 0) return 0;
    --count;
    if (count > MaxCount)
        throw WireError(fmt::format("a list of {} elements is longer than {}", count, MaxCount));
    if (count > Remaining()) // each takes at least one byte
        throw WireError(fmt::format("a list claims {} elements, more than the message holds", count));
    return count;
}

std::span<const uint8_t> WireReader::ByteArray() {
    uint64_t count = VarUint();
    return Raw(count == 0 ? 0 : count - 1);
}
