// What all shaders know about the picture being drawn. For the renderer's own files, inside a GpuScope.
#pragma once

#include "engine/math/Matrix.h"

struct View;

struct FrameLight {
    Color sky, ground;
    Vector4 shade; // for a place with less of these: its middle, and its strength
    Vector3 shadeSize{1, 1, 1};
    // Where these end in the list of lights; -1: no lamp is on.
    int shadowSuns = 0, suns = 0, shadowLamps = -1;
    bool hasOcclusion = false;
    float sliceScale = 0, sliceOffset = 0;
    Matrix4 sunShadow;
    float sunPixelSize = 0;
    float fogDistance = 0, fogSlices = 1; // 0: no fog
};

// What every step of a picture starts with: near things hide far ones, backs aren't drawn, nothing blends.
void SetUsualState();

void SetFrameView(const View& view, int width, int height, const FrameLight& light = {});

// A block of values at one of the places that the shaders refer to.
enum BlockPlace : unsigned { FrameBlock, LightsBlock, CellsBlock, BlockCount };
void SetBlock(BlockPlace place, const void* data, size_t size);
