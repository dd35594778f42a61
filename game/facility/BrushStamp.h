#pragma once

#include "engine/data/Type.h"

struct BrushStamp {
    Vector2 uv; // its middle, in the board's pixels
    float radius = 0;
    uint8_t colorIndex = 0; // 0 erases
    RECORD(BrushStamp);
};
