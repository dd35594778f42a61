// How surfaces are drawn. A shader is a piece of GLSL that says what a point of the surface is like; light,
// shadows and everything else around it are the renderer's. One is added by a static object:
//
//     static const Shader s_paint("Paint", R"glsl(
//         uniform vec4 _BaseColor = vec4(1, 1, 1, 1);
//         void Describe(inout Surface s) { s.albedo = _BaseColor.rgb; }
//     )glsl");
//
// What `Surface` holds stands in ShaderCode.cpp. Uniforms whose names begin with "_" are material values,
// with their defaults; `#ifdef HAS_NAME` asks whether the keyword _NAME is on, or the texture _NAME is
// set. `discard` cuts holes.
#pragma once

#include "engine/render/MaterialValues.h"

#include <map>
#include <string>

class Program;

enum class Blend : uint8_t { Opaque, Transparent, Additive };

struct ShaderOptions {
    Blend blend = Blend::Opaque;
    bool isLit = true; // else its emission is all that is seen
    bool isTwoSided = false;
    bool testsDepth = true; // else it is seen through everything
    // GLSL with `void Move(inout Vertex v)`, which may displace vertices. Uniforms stand here again.
    const char* vertexCode = "";
};

class Shader {
public:
    Shader(const char* name, const char* code, ShaderOptions options = {});

    static const Shader* Find(std::string_view name);

    const std::string name, code;
    const ShaderOptions options;
    const int number; // shaders sort by it

    MaterialValues defaults;         // of all values that the code declares
    std::vector<ValueName> keywords; // that it asks for

    ~Shader();

    // For the renderer, inside a GpuScope. `keywordBits` has a bit for each of `keywords`; the first one is for
    // meshes with bones.
    enum Pass : uint8_t { Color, Depth };
    static constexpr uint32_t Bones = 1;
    Program& GetProgram(Pass pass, uint32_t keywordBits) const;

private:
    mutable std::map<std::pair<Pass, uint32_t>, std::unique_ptr<Program>> _programs;
};
