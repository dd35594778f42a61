// How a camera's picture is made: shadows, depth, darkened corners, opaque things, transparent ones, and then
// the effects of lens and film.
#pragma once

class Camera;
class RenderTexture;

// For the renderer's own files. The peer has the device, and its RenderWorld is up to date. `sharpness` is
// the share of the target's pixels that are really drawn, in each direction.
void DrawCamera(const Camera& camera, RenderTexture& target, float sharpness = 1);
