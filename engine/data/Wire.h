// Bytes on the network: little-endian, untagged, in order. Whole numbers take 1 to 9 bytes, depending on
// their size; lists and texts start with their count plus one, so that 0 means absent, which isn't the same
// as empty.
#pragma once

#include <cstdint>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

class Object;

// A message that can't be read, or a value that can't be written.
struct WireError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Writes and reads references to objects that the peers know by number. The network session provides one.
class ReferenceCodec {
public:
    virtual void WriteObject(class WireWriter& writer, const Object* object, bool isComponent) = 0;
    virtual Object* ReadObject(class WireReader& reader, bool isComponent) = 0;

protected:
    ~ReferenceCodec() = default;
};

class WireWriter {
public:
    std::vector<uint8_t> bytes;
    ReferenceCodec* references = nullptr;

    void Byte(uint8_t value) { bytes.push_back(value); }
    void Bool(bool value) { bytes.push_back(value ? 1 : 0); }
    void VarUint(uint64_t value);
    void VarInt(int64_t value) { VarUint(uint64_t(value) << 1 ^ uint64_t(value >> 63)); }
    void Float(float value) { Fixed(&value, 4); }
    void Double(double value) { Fixed(&value, 8); }
    void Fixed16(uint16_t value) { Fixed(&value, 2); }
    void Fixed32(uint32_t value) { Fixed(&value, 4); }
    void Fixed64(uint64_t value) { Fixed(&value, 8); }

    void Text(std::string_view text); // at most 65,534 bytes
    void AbsentText() { Fixed16(0); }
    void Count(size_t count); // a list's: at most 16,777,216
    void ByteArray(std::span<const uint8_t> value);

    void Raw(std::span<const uint8_t> value) { bytes.insert(bytes.end(), value.begin(), value.end()); }

private:
    void Fixed(const void* value, size_t size) {
        auto* from = static_cast<const uint8_t*>(value);
        bytes.insert(bytes.end(), from, from + size);
    }
};

// Reading past the end throws WireError. So do counts too large for the remaining bytes, before anything is
// allocated.
class WireReader {
public:
    explicit WireReader(std::span<const uint8_t> bytes, ReferenceCodec* references = nullptr)
        : references(references), _at(bytes.data()), _end(bytes.data() + bytes.size()) {}

    ReferenceCodec* references;

    size_t Remaining() const { return size_t(_end - _at); }

    uint8_t Byte() { return *Take(1); }
    bool Bool() { return Byte() != 0; }
    uint64_t VarUint();
    int64_t VarInt() {
        uint64_t value = VarUint();
        return int64_t(value >> 1 ^ (~(value & 1) + 1));
    }
    // Infinity and NaN would spread through everything computed from them.
    static constexpr double LargestNumber = 1e15;
    float Float();
    double Double();
    uint16_t Fixed16();
    uint32_t Fixed32();
    uint64_t Fixed64();

    // Absent values read as empty.
    std::string Text();
    size_t Count();
    std::span<const uint8_t> ByteArray();

    std::span<const uint8_t> Raw(size_t size) { return {Take(size), size}; }

private:
    const uint8_t* Take(size_t size);

    const uint8_t* _at;
    const uint8_t* _end;
};
