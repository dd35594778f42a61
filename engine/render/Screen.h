// The picture that the peer's cameras and its user interface make each frame. Without a window it keeps a
// size all the same, so that layout works.
#pragma once

#include "engine/math/Vector.h"
#include "engine/objects/Event.h"

#include <memory>
#include <string>

class RenderTexture;
struct Image;

namespace Screen {

Vector2 Size(); // in pixels; 1280 x 720 until someone sets it
void SetSize(int width, int height);

// What the frame is drawn into; none without a device. Layout goes by Size(), which may be smaller than this.
std::shared_ptr<RenderTexture> Picture();

// Nobody sees the next frame: cameras without a target of their own rest.
void Hide();

// Saves the next frame as a PNG file with so many times the pixels each way. False without a device.
bool SaveNextFrame(std::string file, int times = 1);

// Onto the window's own surface; for the window, inside a GpuScope.
void CopyToWindow(Vector2Int size);

// Before each frame's cameras draw.
Event<>& BeforeDrawing();

}
