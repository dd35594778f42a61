// A compiled program and the values it reads. For the renderer's own files, inside a GpuScope.
#pragma once

#include "engine/render/Gpu.h"
#include "engine/render/MaterialValues.h"

class Program {
public:
    // Throws GraphicsError with the compiler's message.
    Program(const std::string& name, const std::string& vertexCode, const std::string& fragmentCode,
            const MaterialValues* defaults = nullptr);
    Program(const std::string& name, const std::string& computeCode);

    // Makes it the current program, with each value from the first level that has it.
    void Use(std::span<const MaterialValues* const> levels);
    void Use() { Use({}); }

private:
    struct Uniform {
        ValueName name;
        int location;
        unsigned type;
        int count;
        int unit; // a texture's
        std::vector<float> last;
    };
    void Link(const std::string& name, std::initializer_list<unsigned> stages);
    void Set(Uniform& uniform, const MaterialValues::Value* value);

    GpuName _name;
    const MaterialValues* _defaults = nullptr;
    std::vector<Uniform> _uniforms;
};

// The renderer's own texture units; those of material values follow.
enum TextureUnit {
    ShadowUnit,
    OcclusionUnit,
    SceneColorUnit,
    SceneDepthUnit,
    GlowUnit,
    PoseUnit,
    AirUnit,
    LightsUnit,
    FirstValueUnit
};
