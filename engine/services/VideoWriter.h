// Writes pictures as an H.264 video in an MP4 file. All functions throw std::runtime_error with the reason.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>

class VideoWriter {
public:
    // Width and height must be even, and the width at least 8. With `hardware`, only an encoder in the
    // graphics card will do.
    VideoWriter(const std::string& path, int width, int height, int framesPerSecond, int bitsPerSecond,
                bool hardware);
    ~VideoWriter(); // without Finish, the file is left broken

    // Blue, green, red and a fourth byte that is ignored; the top row first.
    void Add(std::span<const uint8_t> bgra);
    void Finish();

private:
    struct Encoder;
    std::unique_ptr<Encoder> _encoder;
};
