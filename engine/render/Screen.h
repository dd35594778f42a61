// The picture that the peer's cameras and its user interface make each frame. Without a window it keeps a
// size all the same, so that layout works.
#pragma once

#include "engine/math/Vector.h"
#include "engine/objects/Event.h"

#include <memory>

class RenderTexture;
struct Image;

namespace Screen {

Vector2 Size(); // in pixels; 1280 x 720 until someone sets it
void SetSize(int width, int height);

// What the frame is drawn into; none without a device.
std::shared_ptr<RenderTexture> Picture();

// Before each frame's cameras draw.
Event<>& BeforeDrawing();

}
