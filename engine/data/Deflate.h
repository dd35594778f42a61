// Raw Deflate streams, without a wrapper around them. Any thread may use these.
#pragma once

#include "engine/data/Bytes.h"

Bytes Deflate(std::span<const uint8_t> bytes); // about as small as it gets

// A part of the stream of `bytes`, so that workers can share the work: parts that follow each other, up to
// the end, make the whole stream.
Bytes DeflatePart(std::span<const uint8_t> bytes, size_t first, size_t count);

// Unpacks into `into` and returns the length of the whole stream; what does not fit is only counted, up to
// 64 MiB. So a caller who knows the length refuses any other, and no stream fills the memory. Throws
// DataError for bytes that are no whole stream.
size_t Inflate(std::span<const uint8_t> packed, std::span<uint8_t> into);
