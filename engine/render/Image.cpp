#include "engine/render/Image.h"

#include "engine/base/Log.h"

#include <png.h>

#include <cerrno>
#include <cstring>

namespace {

constexpr uint32_t MaxSide = 16384;

// libpng's simple interface; a negative row stride flips the rows.
png_image Begin() {
    png_image png;
    std::memset(&png, 0, sizeof png);
    png.version = PNG_IMAGE_VERSION;
    return png;
}

png_image Describe(const Image& image) {
    png_image png = Begin();
    png.width = png_uint_32(image.width), png.height = png_uint_32(image.height);
    png.format = PNG_FORMAT_RGBA;
    return png;
}

bool Finish(png_image& png, Image& image) {
    if (png.width > MaxSide || png.height > MaxSide) {
        png_image_free(&png);
        return false;
    }
    png.format = PNG_FORMAT_RGBA;
    Image read(int(png.width), int(png.height));
    if (!png_image_finish_read(&png, nullptr, read.pixels.data(), -int(png.width) * 4, nullptr)) return false;
    image = std::move(read);
    return true;
}
}

bool SavePng(const Image& image, const std::string& file) {
    png_image png = Describe(image);
    errno = 0;
    if (!image.IsEmpty() &&
        png_image_write_to_file(&png, file.c_str(), 0, image.pixels.data(), -image.width * 4, nullptr))
        return true;
    LogError("[Image] '{}' cannot be written: {}", file, errno ? std::strerror(errno) : png.message);
    return false;
}

bool LoadPng(Image& image, const std::string& file) {
    png_image png = Begin();
    if (png_image_begin_read_from_file(&png, file.c_str()) && Finish(png, image)) return true;
    LogError("[Image] '{}' cannot be read: {}", file, png.message[0] ? png.message : "it is too large");
    return false;
}

std::vector<uint8_t> EncodePng(const Image& image) {
    std::vector<uint8_t> data;
    if (image.IsEmpty()) return data;
    png_image png = Describe(image);
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(png);
    data.resize(size);
    bool well = png_image_write_to_memory(&png, data.data(), &size, 0, image.pixels.data(), -image.width * 4,
                                          nullptr);
    data.resize(well ? size : 0);
    return data;
}

bool DecodePng(Image& image, const void* data, size_t size) {
    png_image png = Begin();
    return png_image_begin_read_from_memory(&png, data, size) && Finish(png, image);
}
