// How far the pixels of a picture are from an outline.
#pragma once

#include <cstdint>
#include <vector>

struct DistanceField {
    int width = 0, height = 0;
    int left = 0, top = 0;       // where its corner lies, y up
    std::vector<uint8_t> values; // 128 on the outline, more inside; they end `spread` pixels from it

    // From a smooth picture at twice the size: 0..255 for each pixel, the upper rows first.
    struct Picture {
        const uint8_t* coverage;
        int pitch, width, height, left, top;
    };
    DistanceField(const Picture& twice, int spread);
};
