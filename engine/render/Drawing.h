// How a camera's picture comes about: shadows, depth, corners' darkness, opaque things, transparent ones,
// then what a lens and film make of the light.
#pragma once

class Camera;
class RenderTexture;

// For the renderer's own files. The peer has the device, and its RenderWorld is fresh.
// `sharpness` is the share of the target's pixels each way that are really drawn.
void DrawCamera(const Camera& camera, RenderTexture& target, float sharpness = 1);
