// Draws a line round things, in a pass that the game adds:
//
//     RenderPasses::Add("Hover", this, [this](const Camera& camera, Painter& picture) {
//         DrawOutline(camera, picture, _aimedAt, amber, 2);
//     });
//
// Hidden parts get none, and cameras can leave outlines out altogether.
#pragma once

#include "engine/math/Vector.h"

#include <span>

class Camera;
class Painter;
class Renderer;

// One line round all of them together, `thickness` pixels thick.
void DrawOutline(const Camera& camera, Painter& picture, std::span<Renderer* const> renderers, Color color,
                 float thickness);
