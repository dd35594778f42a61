// A datagram's bytes: written into a fixed buffer, and read with every bound checked. Little-endian.
#pragma once

#include <cstdint>
#include <cstring>
#include <span>

// What every path on the internet can carry in one piece.
constexpr size_t LargestDatagram = 1232;

class DatagramWriter {
public:
    size_t Size() const { return _size; }
    size_t Room() const { return LargestDatagram - _size; }
    std::span<uint8_t> Written() { return {_bytes, _size}; }
    void Clear() { _size = 0; }

    // The caller has made sure that there is enough room.
    template <class Number>
    void Put(Number value) {
        std::memcpy(_bytes + _size, &value, sizeof value);
        _size += sizeof value;
    }
    void Put(std::span<const uint8_t> bytes) {
        if (!bytes.empty()) std::memcpy(_bytes + _size, bytes.data(), bytes.size());
        _size += bytes.size();
    }

private:
    uint8_t _bytes[LargestDatagram];
    size_t _size = 0;
};

// Once something is missing, all reads return zero or nothing, and Failed() stays true.
class DatagramReader {
public:
    explicit DatagramReader(std::span<const uint8_t> bytes) : _bytes(bytes) {}

    bool Failed() const { return _failed; }
    bool AtEnd() const { return _bytes.empty(); }

    template <class Number>
    Number Take() {
        Number value = 0;
        auto bytes = Take(sizeof value);
        if (!bytes.empty()) std::memcpy(&value, bytes.data(), sizeof value);
        return value;
    }
    std::span<const uint8_t> Take(size_t size) {
        if (size > _bytes.size()) {
            _failed = true;
            _bytes = {};
            return {};
        }
        auto taken = _bytes.first(size);
        _bytes = _bytes.subspan(size);
        return taken;
    }

private:
    std::span<const uint8_t> _bytes;
    bool _failed = false;
};
