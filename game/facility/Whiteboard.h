// A board to draw on. Its picture has 16 numbered colours; 0 is the blank board. Every peer keeps it in memory, even
// if it doesn't render anything.
//
// When stored or sent, each byte contains two pixels, the first in the high half, row by row from the bottom left.
#pragma once

#include "engine/objects/Component.h"
#include "game/facility/BrushStamp.h"

#include <memory>
#include <span>

class Texture;

class Whiteboard : public Component {
    COMPONENT(Whiteboard, Component);

public:
    static constexpr uint8_t Colors = 16;

    Vector2Int textureResolution{512, 256};

    Vector2 UVToPixel(Vector2 uv) const;
    Vector2 PointToPixel(Vector3 worldPoint) const; // for a hit on the board

    void ApplyStamp(Vector2 center, float radius, uint8_t colorIndex);
    void ApplyStamps(std::span<const BrushStamp> stamps);
    void Clear();

    std::vector<uint8_t> GetPackedBytesImmediate() const;
    // Data of the wrong length is logged as an error and ignored.
    void LoadPackedBytes(const std::vector<uint8_t>& packed);
    size_t PackedSize() const;

    // From and to one byte per pixel, in which a colour is 17 times its number.
    static std::vector<uint8_t> PackNibbles(std::span<const uint8_t> raw);
    static std::vector<uint8_t> UnpackNibbles(std::span<const uint8_t> packed, size_t pixelCount);

protected:
    void Awake() override;

private:
    std::shared_ptr<Texture> _drawTexture; // with the colours in its red channel
};
