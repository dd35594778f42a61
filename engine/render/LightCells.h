// Which lamps shine into which part of a view, so that a pixel only has to consider the few that reach it.
// The view is cut into 16 x 9 columns and 24 slices that grow with distance.
#pragma once

#include <cstdint>
#include <span>

struct Lamp;
struct View;

class LightCells {
public:
    static constexpr int Columns = 16, Rows = 9, Slices = 24, Most = 16;

    // If a cell has too many lamps, the first ones stay.
    void Fill(const View& view, std::span<const Lamp> lights, int firstNumber);

    float sliceScale = 0, sliceOffset = 0; // slice = log2(depth) * scale + offset

    uint8_t lights[Slices][Rows][Columns][Most]; // numbers; 255 ends the list
};
