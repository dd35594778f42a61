// The picture that the peer's cameras and user interface draw each frame. It has a size even without a
// window, so that layout works.
#pragma once

#include "engine/math/Vector.h"
#include "engine/objects/Event.h"

#include <memory>
#include <string>

class RenderTexture;
struct Image;

namespace Screen {

Vector2 Size(); // in pixels; 1280 x 720 until it is set
void SetSize(int width, int height);

// What the frame is drawn into; null without a device. Layout uses Size(), which can be smaller than this.
std::shared_ptr<RenderTexture> Picture();

// Nobody sees the next frame, so cameras without a target of their own pause. The user interface goes on.
void Hide();
void HideAll(); // the interface pauses, too
bool ShowsInterface();

// Saves the next frame as a PNG file, with `times` as many pixels in each direction. False without a device.
bool SaveNextFrame(std::string file, int times = 1);

// Copies it to the window's own surface; for the window, inside a GpuScope.
void CopyToWindow(Vector2Int size);

// Raised before each frame's cameras draw.
Event<>& BeforeDrawing();

}
