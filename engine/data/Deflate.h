// Raw Deflate streams, without a wrapper. Can be used on any thread.
#pragma once

#include "engine/data/Bytes.h"

Bytes Deflate(std::span<const uint8_t> bytes); // about as small as it gets

// A part of the stream of `bytes`, so that workers can share the work: consecutive parts, up to the end, form
// the whole stream.
Bytes DeflatePart(std::span<const uint8_t> bytes, size_t first, size_t count);

// Unpacks into `into` and returns the length of the whole stream; anything that doesn't fit is only counted,
// up to 64 MiB. So callers who know the length can reject any other, and no stream fills the memory. Throws
// DataError if the bytes aren't a complete stream.
size_t Inflate(std::span<const uint8_t> packed, std::span<uint8_t> into);
