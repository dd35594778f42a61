// How a camera's picture is made: shadow maps, depth, ambient occlusion, opaque things, transparent ones, and
// then post-processing.
#pragma once

class Camera;
class RenderTexture;

// For the renderer's own files. The peer has the device, and its RenderWorld is up to date. `sharpness` is
// the share of the target's pixels that are really drawn, in each direction.
void DrawCamera(const Camera& camera, RenderTexture& target, float sharpness = 1);
