// A mark on any surface within its box: cracks, stains, scuffs. It is projected along the forward axis. The
// box is as large as the object's scale and centred on the object.
#pragma once

#include "engine/render/Renderer.h"

class Decal : public Renderer {
    COMPONENT(Decal, Renderer); // its material uses the shader "Decal"

public:
    Decal() { castShadows = false; }

    float fade = 1; // 0 is invisible
    Vector2 textureScale{1, 1}, textureOffset;

    const std::shared_ptr<Mesh>& GetMesh() const override;

protected:
    const std::shared_ptr<Mesh>& DrawnMesh() override;
};
