// JPEG pictures in memory. Both functions can run on any thread, and throw std::runtime_error with the
// reason.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

// Pixels as textures return them: red, green, blue, alpha; the bottom row first. Quality 1..100.
std::vector<uint8_t> EncodeJpeg(std::span<const uint8_t> rgba, int width, int height, int quality);

// Pixels as VideoWriter takes them: blue, green, red, an opaque alpha; the top row first. The vector is only
// replaced if its size doesn't fit.
struct JpegSize {
    int width, height;
};
JpegSize DecodeJpeg(std::span<const uint8_t> jpeg, std::vector<uint8_t>& bgra);
