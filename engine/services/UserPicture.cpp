#include "engine/services/UserPicture.h"

#include <algorithm>
#include <array>

PlatformImage PictureOfUser(uint64_t user) {
    uint64_t dice = (user + 1) * 0x9E3779B97F4A7C15;
    dice ^= dice >> 32;
    dice *= 0xD6E8FEB86659FD93;
    dice ^= dice >> 32;

    // Five columns of squares, the right two mirroring the left ones, in one of six colours.
    constexpr int Squares = 5, Size = 20, Margin = 10, Side = Squares * Size + 2 * Margin;
    constexpr std::array<std::array<uint8_t, 3>, 6> Colours{
        {{226, 88, 62}, {240, 168, 48}, {96, 168, 84}, {64, 156, 188}, {120, 104, 200}, {208, 96, 152}}};
    std::array<uint8_t, 3> paper{240, 236, 224}, ink = Colours[dice % Colours.size()];
    PlatformImage picture{Side, Side, {}};
    for (int y = 0; y < Side; ++y)
        for (int x = 0; x < Side; ++x) {
            bool inside = std::min(x, y) >= Margin && std::max(x, y) < Side - Margin;
            int column = (x - Margin) / Size, row = (y - Margin) / Size;
            int square = row * 3 + std::min(column, Squares - 1 - column);
            const auto& colour = inside && (dice >> (8 + square) & 1) ? ink : paper;
            picture.rgba.insert(picture.rgba.end(), {colour[0], colour[1], colour[2], 255});
        }
    return picture;
}
