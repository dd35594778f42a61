// A scene's fog, as one camera sees it. For the renderer's own files, inside a GpuScope.
#pragma once

class SceneFog;
struct FrameLight;

// Once lights, depth and view are set. Everything drawn with this light from then on is in the fog.
void PrepareFog(const SceneFog& fog, int width, int height, FrameLight& light);

void DrawFogBackground(); // behind the opaque things in the bound framebuffer
