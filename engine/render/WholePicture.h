// Runs a program for each pixel of the bound framebuffer. For the renderer's own files, inside a GpuScope.
#pragma once

#include "engine/render/MaterialValues.h"

class Program;

extern const char* const WholePicture; // its vertex code; `in vec2 uv` goes from 0 to 1

void DrawWholePicture(Program& program, const MaterialValues& values = {});
