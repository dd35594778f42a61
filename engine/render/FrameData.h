// What all shaders know of the picture being drawn. For the renderer's own files, inside a GpuScope.
#pragma once

#include "engine/math/Vector.h"

struct View;

struct FrameLight {
    Color sky, ground;
    int farLights = 0; // how many lights shine from afar
    float sliceScale = 0, sliceOffset = 0;
};

void SetFrameView(const View& view, int width, int height, const FrameLight& light = {});

// A block of values at one of the places that the shaders name.
enum BlockPlace : unsigned { FrameBlock, LightsBlock, CellsBlock, ShadowsBlock, BlockCount };
void SetBlock(BlockPlace place, const void* data, size_t size);
