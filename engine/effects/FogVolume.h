// Mist or steam in a soft ball, as large as the object's scale. How it is drawn is up to Quality::Settings;
// cameras may leave it out.
#pragma once

#include "engine/render/Renderer.h"

class FogVolume : public Renderer {
    COMPONENT(FogVolume, Renderer);

public:
    FogVolume();

    float density = 1; // in the middle: at 1, two thirds of the light are lost on a metre
    Color color{0.8f, 0.8f, 0.78f};
    float glow = 0; // light of its own

    const std::shared_ptr<Mesh>& GetMesh() const override;

protected:
    const std::shared_ptr<Mesh>& DrawnMesh() override;
};
