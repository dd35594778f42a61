#include "engine/data/Deflate.h"

#include <algorithm>
#include <zlib.h>

namespace {

constexpr int NoWrapper = -MAX_WBITS;
constexpr size_t Largest = size_t(1) << 30; // zlib counts bytes in 32 bits

void Feed(z_stream& stream, std::span<const uint8_t>& input) {
    if (stream.avail_in > 0 || input.empty()) return;
    size_t size = std::min(input.size(), Largest);
    stream.next_in = const_cast<uint8_t*>(input.data());
    stream.avail_in = uInt(size);
    input = input.subspan(size);
}
}

Bytes Deflate(std::span<const uint8_t> bytes) { return DeflatePart(bytes, 0, bytes.size()); }

Bytes DeflatePart(std::span<const uint8_t> whole, size_t first, size_t count) {
    std::span<const uint8_t> bytes = whole.subspan(first, count);
    int atEnd = first + count == whole.size() ? Z_FINISH : Z_SYNC_FLUSH;
    z_stream stream{};
    if (deflateInit2(&stream, Z_BEST_COMPRESSION, Z_DEFLATED, NoWrapper, 9, Z_DEFAULT_STRATEGY) != Z_OK) {
        throw std::bad_alloc();
    }
    // A sixteenth of zlib's longest search: it takes a third of the time for five percent more bytes.
    deflateTune(&stream, 32, 258, 258, 256);

    // The part can repeat data that precedes it.
    size_t known = std::min(first, size_t(1) << MAX_WBITS);
    if (known > 0) deflateSetDictionary(&stream, whole.data() + first - known, uInt(known));

    Bytes packed(deflateBound(&stream, uLong(bytes.size())) + 16);
    size_t size = 0;
    bool isDone = false;
    while (!isDone) {
        Feed(stream, bytes);
        if (size == packed.size()) packed.resize(size * 2);
        size_t room = std::min(packed.size() - size, Largest);
        stream.next_out = packed.data() + size;
        stream.avail_out = uInt(room);
        int result = deflate(&stream, bytes.empty() ? atEnd : Z_NO_FLUSH);
        size += room - stream.avail_out;
        isDone = atEnd == Z_FINISH ? result == Z_STREAM_END : bytes.empty() && stream.avail_out > 0;
    }
    deflateEnd(&stream);
    packed.resize(size);
    return packed;
}

size_t Inflate(std::span<const uint8_t> packed, std::span<uint8_t> into) {
    constexpr size_t MostBeyond = 64 << 20;
    z_stream stream{};
    if (inflateInit2(&stream, NoWrapper) != Z_OK) throw std::bad_alloc();
    uint8_t beyond[16384];
    size_t size = 0;
    int result = Z_OK;
    while (result == Z_OK && size < into.size() + MostBeyond) {
        Feed(stream, packed);
        bool fits = size < into.size();
        size_t room = fits ? std::min(into.size() - size, Largest) : sizeof beyond;
        stream.next_out = fits ? into.data() + size : beyond;
        stream.avail_out = uInt(room);
        result = inflate(&stream, Z_NO_FLUSH);
        size += room - stream.avail_out;
    }
    std::string message = stream.msg ? stream.msg : "the stream ends too early";
    inflateEnd(&stream);
    if (result != Z_OK && result != Z_STREAM_END) throw DataError(message);
    return size;
}
