// A sprite or, without one, a box with round corners and a border.
#pragma once

#include "engine/ui/canvas/Graphic.h"
#include "engine/ui/canvas/Sprite.h"

class UiImage : public Graphic {
    COMPONENT(UiImage, Graphic);

public:
    std::shared_ptr<Sprite> sprite;
    enum Draw : uint8_t { Stretched, Sliced, Tiled }; // sliced: its borders keep their size
    Draw draw = Stretched;
    bool keepsAspect = false;
    float tileScale = 1; // how large tiles and sliced borders are

    float cornerRadius = 0, borderWidth = 0;
    Color borderColor;

    // How much of it is shown, 0..1: from the left, from below, or clockwise around the centre.
    enum FillKind : uint8_t { Whole, Horizontal, Vertical, Radial };
    FillKind fill = Whole;
    float fillAmount = 1;
    int fillOrigin = 0; // radial: steps of 90 degrees clockwise from the bottom; otherwise 1 is the other end
    bool fillsClockwise = true;

    void Fill(UiMesh& mesh) override;

protected:
    uint64_t Look() const override;

private:
    void CutOff(UiMesh& mesh, Rect rect) const;
};
ENUM(UiImage::Draw);
ENUM(UiImage::FillKind);

// A whole texture, such as a camera's picture.
class RawImage : public Graphic {
    COMPONENT(RawImage, Graphic);

public:
    std::shared_ptr<Texture> texture;
    Rect uv{0, 0, 1, 1};

    void Fill(UiMesh& mesh) override;

protected:
    uint64_t Look() const override;
};
