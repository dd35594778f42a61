#include "engine/render/Program.h"

#include "engine/base/Log.h"
#include "engine/render/Graphics.h"
#include "engine/render/Texture.h"

#include <epoxy/gl.h>

#include <algorithm>

namespace {

GLuint Compile(GLenum stage, const std::string& name, const std::string& code) {
    GLuint shader = glCreateShader(stage);
    const char* text = code.c_str();
    glShaderSource(shader, 1, &text, nullptr);
    glCompileShader(shader);
    GLint well;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &well);
    if (well) return shader;
    char log[2048];
    glGetShaderInfoLog(shader, sizeof log, nullptr, log);
    glDeleteShader(shader);
    throw GraphicsError("The shader '" + name + "' does not compile: " + log);
}

const std::shared_ptr<Texture>& White() {
    static const auto& white = *new std::shared_ptr<Texture>([] {
        Image image(1, 1);
        image.pixels = {255, 255, 255, 255};
        return std::make_shared<Texture>(std::move(image));
    }());
    return white;
}
}

Program::Program(const std::string& name, const std::string& vertexCode, const std::string& fragmentCode,
                 const MaterialValues* defaults)
    : _defaults(defaults) {
    Link(name,
         {Compile(GL_VERTEX_SHADER, name, vertexCode), Compile(GL_FRAGMENT_SHADER, name, fragmentCode)});
}

Program::Program(const std::string& name, const std::string& computeCode) {
    Link(name, {Compile(GL_COMPUTE_SHADER, name, computeCode)});
}

void Program::Link(const std::string& name, std::initializer_list<unsigned> stages) {
    _name = GpuName(GpuName::Program, glCreateProgram());
    for (GLuint stage : stages) glAttachShader(_name, stage);
    glLinkProgram(_name);
    for (GLuint stage : stages) glDeleteShader(stage);
    GLint well;
    glGetProgramiv(_name, GL_LINK_STATUS, &well);
    if (!well) {
        char log[2048];
        glGetProgramInfoLog(_name, sizeof log, nullptr, log);
        throw GraphicsError("The shader '" + name + "' does not link: " + log);
    }

    // Only values that the program really reads are listed; blocks have no location.
    GLint count;
    int unit = FirstValueUnit;
    glGetProgramiv(_name, GL_ACTIVE_UNIFORMS, &count);
    for (GLint i = 0; i < count; ++i) {
        char text[256];
        GLint size;
        GLenum type;
        glGetActiveUniform(_name, GLuint(i), sizeof text, nullptr, &size, &type, text);
        GLint location = glGetUniformLocation(_name, text);
        if (location < 0 || text[0] != '_') continue;
        std::string_view plain(text);
        Uniform uniform{plain.substr(0, plain.find('[')), location, type, size, 0, {}};
        if (type == GL_SAMPLER_2D) glProgramUniform1i(_name, location, uniform.unit = unit++);
        _uniforms.push_back(std::move(uniform));
    }
}

void Program::Use(std::span<const MaterialValues* const> levels) {
    static GLuint current = 0; // nobody else changes it
    if (current != _name) glUseProgram(current = _name);
    for (Uniform& uniform : _uniforms) {
        const MaterialValues::Value* value = nullptr;
        for (const MaterialValues* level : levels)
            if (level && (value = level->FindOwn(uniform.name))) break;
        if (!value && _defaults) value = _defaults->FindOwn(uniform.name);
        Set(uniform, value);
    }
}

void Program::Set(Uniform& uniform, const MaterialValues::Value* value) {
    if (uniform.type == GL_SAMPLER_2D) {
        const Texture* texture = value && value->texture ? value->texture.get() : White().get();
        glBindTextureUnit(GLuint(uniform.unit), texture->OnGpu());
        return;
    }

    static const Vector4 zero;
    const Vector4* vectors = !value ? &zero : value->list.empty() ? &value->vector : value->list.data();
    size_t given = value && !value->list.empty() ? value->list.size() : 1;
    size_t perElement = uniform.type == GL_FLOAT_MAT4 ? 4 : 1;
    size_t count = std::min(given, size_t(uniform.count) * perElement) / perElement;
    if (count == 0) return;

    // Most draws change few values, so unchanged ones aren't sent again.
    auto* numbers = reinterpret_cast<const float*>(vectors);
    std::span wanted(numbers, count * perElement * 4);
    if (std::ranges::equal(uniform.last, wanted)) return;
    uniform.last.assign(wanted.begin(), wanted.end());

    GLsizei n = GLsizei(count);
    std::vector<float> packed;
    auto pack = [&](size_t size) {
        for (size_t i = 0; i < count; ++i)
            packed.insert(packed.end(), numbers + i * 4, numbers + i * 4 + size);
        return packed.data();
    };
    switch (uniform.type) {
    case GL_FLOAT: glProgramUniform1fv(_name, uniform.location, n, pack(1)); break;
    case GL_FLOAT_VEC2: glProgramUniform2fv(_name, uniform.location, n, pack(2)); break;
    case GL_FLOAT_VEC3: glProgramUniform3fv(_name, uniform.location, n, pack(3)); break;
    case GL_FLOAT_VEC4: glProgramUniform4fv(_name, uniform.location, n, numbers); break;
    case GL_FLOAT_MAT4: glProgramUniformMatrix4fv(_name, uniform.location, n, GL_FALSE, numbers); break;
    case GL_INT: glProgramUniform1i(_name, uniform.location, GLint(numbers[0])); break;
    default: LogError("[Program] the value '{}' has a type that materials can't have", uniform.name.Text());
    }
}
