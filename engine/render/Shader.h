// How surfaces are drawn. A shader is a piece of GLSL that says what a point on the surface is like; the
// renderer takes care of light, shadows and everything else. To add one, define a static object:
//
//     static const Shader s_paint("Paint", R"glsl(
//         uniform vec4 _BaseColor = vec4(1, 1, 1, 1);
//         void Describe(inout Surface s) { s.albedo = _BaseColor.rgb; }
//     )glsl");
//
// See ShaderCode.cpp for the contents of `Surface`. Uniforms whose names start with "_" are material values,
// with their defaults; `#ifdef HAS_NAME` checks whether the keyword _NAME is on, or the texture _NAME is set.
// `discard` cuts holes.
#pragma once

#include "engine/render/MaterialValues.h"

#include <map>
#include <string>

class Program;

enum class Blend : uint8_t { Opaque, Transparent, Additive };

struct ShaderOptions {
    Blend blend = Blend::Opaque;
    bool isLit = true; // otherwise only its emission is visible
    bool isTwoSided = false;
    bool testsDepth = true; // otherwise it is visible through everything
    // GLSL with `void Move(inout Vertex v)`, which can displace vertices. Uniforms have to be declared here
    // again.
    const char* vertexCode = "";
};

class Shader {
public:
    Shader(const char* name, const char* code, ShaderOptions options = {});

    static const Shader* Find(std::string_view name);

    const std::string name, code;
    const ShaderOptions options;
    const int number; // for sorting
    const bool cutsHoles;

    MaterialValues defaults;         // of all values that the code declares
    std::vector<ValueName> keywords; // the ones that it checks

    ~Shader();

    // For the renderer, inside a GpuScope. `keywordBits` has a bit for each of `keywords`; the first one
    // means meshes with bones.
    enum Pass : uint8_t { Color, Depth };
    static constexpr uint32_t Bones = 1;
    Program& GetProgram(Pass pass, uint32_t keywordBits) const;

private:
    mutable std::map<std::pair<Pass, uint32_t>, std::unique_ptr<Program>> _programs;
};
