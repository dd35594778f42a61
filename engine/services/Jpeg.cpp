#include "engine/services/Jpeg.h"

#include <csetjmp>
#include <cstdio>
#include <cstdlib>
#include <fmt/format.h>
#include <jpeglib.h>
#include <stdexcept>

// The library reports errors with a call that must not return. So it jumps back to where the work started;
// nothing with a destructor can live between there and the library.
namespace {

struct Errors {
    jpeg_error_mgr manager;
    std::jmp_buf start;
    char reason[JMSG_LENGTH_MAX] = "";

    Errors() {
        jpeg_std_error(&manager);
        manager.error_exit = [](j_common_ptr info) {
            auto* errors = reinterpret_cast<Errors*>(info->err);
            errors->manager.format_message(info, errors->reason);
            std::longjmp(errors->start, 1);
        };
        manager.output_message = [](j_common_ptr) {}; // warnings about slightly damaged pictures
    }
};

struct Compressor {
    Errors errors;
    jpeg_compress_struct info{};
    uint8_t* result = nullptr;
    unsigned long size = 0;

    ~Compressor() {
        jpeg_destroy_compress(&info);
        std::free(result);
    }

    bool Run(const uint8_t* rgba, int width, int height, int quality) {
        info.err = &errors.manager;
        if (setjmp(errors.start)) return false;
        jpeg_create_compress(&info);
        jpeg_mem_dest(&info, &result, &size);
        info.image_width = JDIMENSION(width);
        info.image_height = JDIMENSION(height);
        info.input_components = 4;
        info.in_color_space = JCS_EXT_RGBA;
        jpeg_set_defaults(&info);
        jpeg_set_quality(&info, quality, TRUE);
        jpeg_start_compress(&info, TRUE);
        while (info.next_scanline < info.image_height) {
            size_t row = info.image_height - 1 - info.next_scanline;
            auto* line = const_cast<uint8_t*>(rgba + row * size_t(width) * 4);
            jpeg_write_scanlines(&info, &line, 1);
        }
        jpeg_finish_compress(&info);
        return true;
    }
};

// Each scan of a progressive picture goes over all its pixels but takes only a few bytes, so a small file can
// cause hours of work. Real ones have about ten.
void LimitScans(j_common_ptr info) {
    constexpr int MostScans = 100;
    auto* errors = reinterpret_cast<Errors*>(info->err);
    if (reinterpret_cast<j_decompress_ptr>(info)->input_scan_number <= MostScans) return;
    std::snprintf(errors->reason, sizeof errors->reason, "more than %d scans", MostScans);
    std::longjmp(errors->start, 1);
}

struct Decompressor {
    Errors errors;
    jpeg_progress_mgr progress{.progress_monitor = &LimitScans};
    jpeg_decompress_struct info{};

    ~Decompressor() { jpeg_destroy_decompress(&info); }

    bool ReadHeader(std::span<const uint8_t> jpeg) {
        info.err = &errors.manager;
        if (setjmp(errors.start)) return false;
        jpeg_create_decompress(&info);
        jpeg_mem_src(&info, jpeg.data(), jpeg.size());
        jpeg_read_header(&info, TRUE);
        info.out_color_space = JCS_EXT_BGRA;
        info.progress = &progress;
        return true;
    }

    bool ReadPixels(uint8_t* bgra) {
        if (setjmp(errors.start)) return false;
        jpeg_start_decompress(&info);
        while (info.output_scanline < info.output_height) {
            uint8_t* line = bgra + size_t(info.output_scanline) * info.output_width * 4;
            jpeg_read_scanlines(&info, &line, 1);
        }
        jpeg_finish_decompress(&info);
        return true;
    }
};
}

std::vector<uint8_t> EncodeJpeg(std::span<const uint8_t> rgba, int width, int height, int quality) {
    if (width <= 0 || height <= 0 || rgba.size() < size_t(width) * size_t(height) * 4)
        throw std::runtime_error(fmt::format("a picture can't have {}x{} pixels", width, height));
    Compressor compressor;
    if (!compressor.Run(rgba.data(), width, height, quality))
        throw std::runtime_error(compressor.errors.reason);
    return {compressor.result, compressor.result + compressor.size};
}

JpegSize DecodeJpeg(std::span<const uint8_t> jpeg, std::vector<uint8_t>& bgra) {
    Decompressor decompressor;
    if (!decompressor.ReadHeader(jpeg)) throw std::runtime_error(decompressor.errors.reason);

    // A small file can claim any size. Real ones hold far fewer than 1,024 pixels per byte, and no camera
    // takes pictures of more than 1,024 x 1,024. A video's encoder holds about a hundred at once, so larger
    // ones would take all memory.
    size_t width = decompressor.info.image_width, height = decompressor.info.image_height;
    if (width * height > std::min(size_t(1) << 20, jpeg.size() * 1024))
        throw std::runtime_error(fmt::format("a picture of {}x{} pixels is too large", width, height));
    if (bgra.size() != width * height * 4) bgra = std::vector<uint8_t>(width * height * 4);
    if (!decompressor.ReadPixels(bgra.data())) throw std::runtime_error(decompressor.errors.reason);
    return {int(width), int(height)};
}
