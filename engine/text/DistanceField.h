// How far a picture's pixels are from an outline.
#pragma once

#include <cstdint>
#include <vector>

struct DistanceField {
    int width = 0, height = 0;
    int left = 0, top = 0;       // where its corner is, y up
    std::vector<uint8_t> values; // 128 on the outline, more inside; they reach `spread` pixels to each side

    // From an antialiased picture at twice the size: 0..255 for each pixel, the top row first.
    struct Picture {
        const uint8_t* coverage;
        int pitch, width, height, left, top;
    };
    DistanceField(const Picture& twice, int spread);
};
