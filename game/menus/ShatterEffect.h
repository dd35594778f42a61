// The pieces of a broken element. They look like it did, and fly away from where it was hit.
#pragma once

#include "game/menus/FlyingParts.h"

struct ShardPattern;

class ShatterEffect : public FlyingParts {
    COMPONENT(ShatterEffect, FlyingParts);

public:
    // Without a pixel, the hit is in the middle.
    static void Play(const RectTransform& element, const ShardPattern& pattern,
                     std::optional<Vector2> hitPixel = {});

    void Fill(UiMesh& mesh) override;

private:
    void Cut(const Graphic& graphic, const std::vector<Vector2>& outline, const Matrix4& fromWorld,
             UiMesh& piece);

    std::vector<UiMesh> _pieces; // one for each part, relative to its middle
};
