// A board to draw on. Its picture is made of 16 colours by number; 0 is the blank board. Every peer keeps it in
// memory, whether or not it draws.
//
// Stored and sent, a byte holds two pixels, the first in the high half, row by row from the bottom left.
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
    Vector2 PointToPixel(Vector3 worldPoint) const; // of a hit on the board

    void ApplyStamp(Vector2 center, float radius, uint8_t colorIndex);
    void ApplyStamps(std::span<const BrushStamp> stamps);
    void Clear();

    std::vector<uint8_t> GetPackedBytesImmediate() const;
    // Those of another length are an error, and change nothing.
    void LoadPackedBytes(const std::vector<uint8_t>& packed);
    size_t PackedSize() const;

    // From and to one byte a pixel, in which a colour is 17 times its number.
    static std::vector<uint8_t> PackNibbles(std::span<const uint8_t> raw);
    static std::vector<uint8_t> UnpackNibbles(std::span<const uint8_t> packed, size_t pixelCount);

protected:
    void Awake() override;

private:
    std::shared_ptr<Texture> _drawTexture; // the colours stand in its red
};
