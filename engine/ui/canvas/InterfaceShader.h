// Shaders for materials on the user interface's graphics. They say how the colour of a point changes:
//
//     static const InterfaceShader s_cracks("Cracks", R"glsl(
//         uniform float _Amount = 0;
//         vec4 Paint(vec4 color, Surface s) { return vec4(color.rgb, color.a * _Amount); }
//     )glsl");
//
// `s.uv.xy` are the graphic's texture coordinates; `_Texture` is its texture.
#pragma once

#include "engine/render/Shader.h"

class InterfaceShader : public Shader {
public:
    InterfaceShader(const char* name, const char* paint);
};
