// Flat things drawn on top of a finished picture, one after the other: the user interface. World coordinates
// are the screen's pixels from the bottom left; the picture can have more of them.
#pragma once

#include "engine/math/Matrix.h"

#include <cstdint>
#include <memory>
#include <span>

class Material;
class MaterialValues;
class Mesh;
class RenderTexture;

struct OverlayPart {
    std::shared_ptr<Mesh> mesh;
    uint32_t part;
    const Material* material;
    const MaterialValues* values; // they win over the material's; can be null
    Matrix4 pose;
};

// The peer must have the device.
void DrawOver(RenderTexture& target, Vector2 screen, std::span<const OverlayPart> parts);
