// Mist or steam in a soft ball as large as the object's scale. Quality::Settings decide how it is drawn;
// cameras can leave it out.
#pragma once

#include "engine/render/Renderer.h"

class FogVolume : public Renderer {
    COMPONENT(FogVolume, Renderer);

public:
    FogVolume();

    float density = 1; // in the middle: at 1, a metre of it swallows two thirds of the light
    Color color{0.8f, 0.8f, 0.78f};
    float glow = 0; // light of its own

    const std::shared_ptr<Mesh>& GetMesh() const override;

protected:
    const std::shared_ptr<Mesh>& DrawnMesh() override;
};
