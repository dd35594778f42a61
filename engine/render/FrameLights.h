// The lights of one picture. For the renderer's own files, inside a GpuScope.
#pragma once

struct FrameLight;
struct View;

// Chooses the lights that reach the view, draws their shadows, and passes everything to the shaders.
FrameLight SetLights(const View& view, bool hasShadows);
