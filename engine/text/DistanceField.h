// How far each pixel is from the outline of a smooth picture.
#pragma once

#include <cstdint>
#include <vector>

struct DistanceField {
    int width = 0, height = 0;
    std::vector<uint8_t> values; // 128 on the outline, more inside

    // `coverage` has 0..255 for each pixel. The field is `spread` pixels wider on each side; that far from
    // the outline its values end.
    DistanceField(const uint8_t* coverage, int pitch, int width, int height, int spread);
};
