// The buffers behind a picture, and effects on whole pictures: ambient occlusion, bloom, tone mapping. For
// the renderer's own files, inside a GpuScope.
#pragma once

#include "engine/render/Gpu.h"

class RenderTexture;
struct PictureLook;
struct View;

class PictureBuffers {
public:
    // Shared by cameras whose pictures have the same size.
    static PictureBuffers& For(int width, int height, int samples);

    unsigned Scene() const { return _scene; } // the framebuffer with linear light and depth

    void BindDepth(); // as drawn so far, for shaders that need it
    // Uses that depth to find out how open each point is to light from all sides.
    void DarkenCorners(const View& view);

    // The finished picture.
    void Develop(RenderTexture& target, PictureLook look, bool hasEffects, bool hasBloom,
                 bool keepsBackground);

private:
    PictureBuffers(int width, int height, int samples);
    void Resolve(unsigned buffers); // many samples into one

    int _width, _height, _samples;
    GpuName _color, _depth, _scene;
    GpuName _resolvedColor, _resolvedDepth, _resolved; // the same if there is only one sample
    GpuName _corners, _cornersTarget, _smoothCorners, _smoothCornersTarget;
    GpuName _glow[3], _glowTarget[3];
    GpuName _film, _filmTarget; // for making a larger picture from it
};
