// Pictures of the current peer's scene without a window.
#pragma once

#include "engine/render/Image.h"

#include <string_view>

class Viewpoint;

// A peer without a device gets one for this picture only: its frames still aren't drawn. Throws
// GraphicsError.
Image RenderPicture(const Viewpoint& viewpoint, int width, int height);

const Viewpoint* FindViewpoint(std::string_view name); // by its object's name; null if there is none
