#include "game/facility/Whiteboard.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/render/Renderer.h"
#include "engine/render/Texture.h"

DESCRIBE_RECORD(BrushStamp, uv, radius, colorIndex)

COMPONENT_CLASS(Whiteboard) { FIELDS(textureResolution); }

static constexpr int ColorStep = 17; // the 15th colour is 255

void Whiteboard::Awake() {
    _drawTexture = std::make_shared<Texture>(Image(textureResolution.x, textureResolution.y));
    _drawTexture->isColor = _drawTexture->isSmooth = _drawTexture->repeats = false;
    auto* renderer = gameObject.Get<Renderer>();
    if (!renderer) return;
    Bounds area = renderer->LocalBounds();
    renderer->Overrides().Set("_DrawTex", _drawTexture);
    renderer->Overrides().Set("_Area", Vector4(area.min.x, area.min.y, area.Size().x, area.Size().y));
}

Vector2 Whiteboard::UVToPixel(Vector2 uv) const {
    return uv * Vector2(float(textureResolution.x), float(textureResolution.y));
}

// Players reading the board look along its -z, so its left edge has the greatest x.
Vector2 Whiteboard::PointToPixel(Vector3 worldPoint) const {
    auto* renderer = gameObject.Get<Renderer>();
    if (!renderer) return {};
    Bounds area = renderer->LocalBounds();
    Vector3 point = transform.ToLocalPoint(worldPoint) - area.min, size = area.Size();
    return UVToPixel({1 - point.x / size.x, point.y / size.y});
}

void Whiteboard::ApplyStamp(Vector2 center, float radius, uint8_t colorIndex) {
    auto [width, height] = textureResolution;
    if (!IsFinite(center) || !IsFinite(radius)) return;
    // Far outside the board, integers would overflow.
    auto inside = [](float at, int size) { return Clamp(at, -1.0f, float(size) + 1); };
    int left = Clamp(FloorToInt(inside(center.x - radius, width)), 0, width);
    int right = Clamp(CeilToInt(inside(center.x + radius + 1, width)), 0, width);
    int bottom = Clamp(FloorToInt(inside(center.y - radius, height)), 0, height);
    int top = Clamp(CeilToInt(inside(center.y + radius + 1, height)), 0, height);
    auto value = uint8_t((colorIndex < Colors ? colorIndex : Colors - 1) * ColorStep);
    for (int y = bottom; y < top; ++y)
        for (int x = left; x < right; ++x)
            if (Distance(Vector2(float(x) + 0.5f, float(y) + 0.5f), center) <= radius)
                *_drawTexture->image.At(x, y) = value;
    _drawTexture->Changed();
}

void Whiteboard::ApplyStamps(std::span<const BrushStamp> stamps) {
    for (const BrushStamp& stamp : stamps) ApplyStamp(stamp.uv, stamp.radius, stamp.colorIndex);
}

void Whiteboard::Clear() {
    std::fill(_drawTexture->image.pixels.begin(), _drawTexture->image.pixels.end(), uint8_t(0));
    _drawTexture->Changed();
}

// Packed pictures

size_t Whiteboard::PackedSize() const {
    return (size_t(textureResolution.x) * size_t(textureResolution.y) + 1) / 2;
}

std::vector<uint8_t> Whiteboard::GetPackedBytesImmediate() const {
    const std::vector<uint8_t>& pixels = _drawTexture->image.pixels;
    std::vector<uint8_t> raw(pixels.size() / 4);
    for (size_t i = 0; i < raw.size(); ++i) raw[i] = pixels[i * 4];
    return PackNibbles(raw);
}

void Whiteboard::LoadPackedBytes(const std::vector<uint8_t>& packed) {
    if (packed.size() != PackedSize())
        return LogError("[Whiteboard] '{}' got {} packed bytes but needs {} for {}x{}", gameObject.name,
                        packed.size(), PackedSize(), textureResolution.x, textureResolution.y);
    std::vector<uint8_t>& pixels = _drawTexture->image.pixels;
    std::vector<uint8_t> raw = UnpackNibbles(packed, pixels.size() / 4);
    for (size_t i = 0; i < raw.size(); ++i) pixels[i * 4] = raw[i];
    _drawTexture->Changed();
}

std::vector<uint8_t> Whiteboard::PackNibbles(std::span<const uint8_t> raw) {
    auto color = [&](size_t i) { return i < raw.size() ? (raw[i] + ColorStep / 2) / ColorStep : 0; };
    std::vector<uint8_t> packed((raw.size() + 1) / 2);
    for (size_t i = 0; i < packed.size(); ++i) packed[i] = uint8_t(color(2 * i) * 16 + color(2 * i + 1));
    return packed;
}

std::vector<uint8_t> Whiteboard::UnpackNibbles(std::span<const uint8_t> packed, size_t pixelCount) {
    std::vector<uint8_t> raw(pixelCount);
    for (size_t i = 0; i < pixelCount; ++i)
        raw[i] = uint8_t((i % 2 == 0 ? packed[i / 2] >> 4 : packed[i / 2] & 15) * ColorStep);
    return raw;
}
