#include "engine/render/Shader.h"

#include "engine/render/Program.h"
#include "engine/render/ShaderCode.h"

#include <algorithm>
#include <cstdlib>

namespace {

std::map<std::string, const Shader*, std::less<>>& AllShaders() {
    static auto& shaders = *new std::map<std::string, const Shader*, std::less<>>();
    return shaders;
}

constexpr const char* NameLetters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_";

// "uniform vec4 _Color = vec4(1, 0, 0, 1);" as a value, so that defaults can be read without a device.
void ReadDefaults(std::string_view code, MaterialValues& defaults) {
    for (size_t at = 0; (at = code.find("uniform ", at)) != std::string_view::npos;) {
        std::string_view line = code.substr(at, code.find(';', at) - at);
        at += line.size();
        size_t name = line.find(" _");
        if (name == std::string_view::npos) continue;
        std::string_view text = line.substr(name + 1);
        text = text.substr(0, text.find_first_not_of(NameLetters));
        if (line.find("sampler") != std::string_view::npos) {
            defaults.Set(text, std::shared_ptr<Texture>());
            continue;
        }

        float numbers[4] = {};
        int count = 0;
        size_t value = line.find('=');
        if (value != std::string_view::npos) {
            size_t bracket = line.find('(', value);
            std::string list(line.substr((bracket != std::string_view::npos ? bracket : value) + 1));
            char* rest = list.data();
            for (char* end; count < 4; rest = end + std::strspn(end, " ,")) {
                float number = std::strtof(rest, &end);
                if (end == rest) break;
                numbers[count++] = number;
            }
            // vec4(1) means all four.
            if (count == 1 && bracket != std::string_view::npos) std::fill(numbers, numbers + 4, numbers[0]);
        }
        defaults.Set(text, Vector4(numbers[0], numbers[1], numbers[2], numbers[3]));
    }
}

void ReadKeywords(std::string_view code, std::vector<ValueName>& keywords) {
    constexpr std::string_view Mark = "#ifdef HAS_";
    for (size_t at = 0; (at = code.find(Mark, at)) != std::string_view::npos;) {
        at += Mark.size() - 1;
        std::string_view name = code.substr(at, code.find_first_not_of(NameLetters, at) - at);
        if (std::ranges::find(keywords, ValueName(name)) == keywords.end()) keywords.emplace_back(name);
    }
}
}

Shader::Shader(const char* name, const char* code, ShaderOptions options)
    : name(name), code(code), options(options), number(int(AllShaders().size())),
      cutsHoles(this->code.find("discard") != std::string::npos) {
    keywords.emplace_back("_Bones");
    for (const char* part : {options.vertexCode, code}) {
        ReadDefaults(part, defaults);
        ReadKeywords(part, keywords);
    }
    if (options.isLit) keywords.emplace_back("_Sun"); // set by the frame's lights
    AllShaders()[this->name] = this;
}

static const Shader s_depth("Depth", "void Describe(inout Surface s) {}",
                            {.vertexCode = "void Move(inout Vertex v) {}"});

Shader::~Shader() = default;

const Shader* Shader::Find(std::string_view name) {
    auto found = AllShaders().find(name);
    return found == AllShaders().end() ? nullptr : found->second;
}

Program& Shader::GetProgram(Pass pass, uint32_t keywordBits) const {
    // Most shaders don't change the shape, so one common program draws their depth.
    if (pass == Depth && !cutsHoles && !options.vertexCode[0])
        return s_depth.GetProgram(Depth, keywordBits & Bones);

    auto& program = _programs[{pass, keywordBits}];
    if (program) return *program;
    std::string defines;
    for (size_t i = 0; i < keywords.size(); ++i)
        if (keywordBits >> i & 1) defines += "#define HAS" + keywords[i].Text() + "\n";
    if (pass == Depth) defines += "#define ONLY_DEPTH\n";
    std::string fragment =
        pass == Depth && !cutsHoles ? "#version 420 core\nvoid main() {}" : FragmentCode(*this, defines);
    program = std::make_unique<Program>(name, VertexCode(*this, defines), fragment, &defaults);
    return *program;
}
