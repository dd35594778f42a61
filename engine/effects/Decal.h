// A mark on whatever surface lies in its box: cracks, stains, scuffs. It is thrown along the forward axis, in a
// box as large as the object's scale, with the object in the middle.
#pragma once

#include "engine/render/Renderer.h"

class Decal : public Renderer {
    COMPONENT(Decal, Renderer); // its material has the shader "Decal"

public:
    Decal() { castShadows = false; }

    float fade = 1; // 0 is invisible
    Vector2 textureScale{1, 1}, textureOffset;

    const std::shared_ptr<Mesh>& GetMesh() const override;

protected:
    const std::shared_ptr<Mesh>& DrawnMesh() override;
};
