// A picture in memory: 8-bit red, green, blue and alpha, row 0 at the bottom. PNG files in and out.
#pragma once

#include "engine/data/Colors.h"

#include <cstdint>
#include <string>
#include <vector>

struct Image {
    int width = 0, height = 0;
    std::vector<uint8_t> pixels;

    Image() = default;
    Image(int width, int height) : width(width), height(height), pixels(size_t(width) * size_t(height) * 4) {}
    bool IsEmpty() const { return pixels.empty(); }

    uint8_t* At(int x, int y) { return &pixels[(size_t(y) * size_t(width) + size_t(x)) * 4]; }
    const uint8_t* At(int x, int y) const { return const_cast<Image*>(this)->At(x, y); }
};

// False if the file can't be written or read, or isn't a PNG; the log says why.
bool SavePng(const Image& image, const std::string& file);
bool LoadPng(Image& image, const std::string& file);

std::vector<uint8_t> EncodePng(const Image& image);
bool DecodePng(Image& image, const void* data, size_t size);
