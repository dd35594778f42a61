#include "engine/render/Material.h"

#include "engine/base/Log.h"
#include "engine/objects/Assets.h"
#include "engine/objects/Peer.h"
#include "engine/render/Shader.h"
#include "engine/render/Texture.h"

#include <filesystem>
#include <unordered_map>

namespace {

PeerLocal<MaterialValues> s_global;
PeerLocal<std::unordered_map<std::string, std::shared_ptr<Material>>> s_loaded;

Color ReadColor(const Json& json) {
    std::optional<Color> color = ParseColor(json.AsText());
    if (!color) json.Fail("a colour looks like \"#8a7f70\"");
    return *color;
}

void ReadValue(const Json& json, const std::string& name, Material& material) {
    if (json.GetKind() == Json::Kind::Bool) {
        material.SetKeyword(name, json.AsBool());
    } else if (json.IsNumber()) {
        material.Set(name, float(json.AsReal()));
    } else if (json.IsText() && json.AsText().starts_with('#')) {
        material.Set(name, ReadColor(json));
    } else if (json.IsText()) {
        auto texture = Assets::Load<Texture>(json.AsText());
        if (!texture) json.Fail("there is no texture '" + json.AsText() + "'");
        material.Set(name, texture);
    } else {
        auto& numbers = json.Elements();
        if (numbers.empty() || numbers.size() > 4) json.Fail("a value has one to four numbers");
        float vector[4] = {0, 0, 0, 1};
        for (size_t i = 0; i < numbers.size(); ++i) vector[i] = float(numbers[i].AsReal());
        material.Set(name, Vector4(vector[0], vector[1], vector[2], vector[3]));
    }
}

void Read(const Json& json, Material& material) {
    for (const auto& [key, value] : json.GetMembers()) {
        if (key.starts_with('_')) {
            ReadValue(value, key, material);
        } else if (key == "shader") {
            if (!Shader::Find(value.AsText())) value.Fail("there is no shader '" + value.AsText() + "'");
            material.SetShader(value.AsText());
        } else if (key == "name") {
            material.name = value.AsText();
        } else {
            value.Fail("a material has no '" + key + "'; the names of values begin with '_'");
        }
    }
}
}

void Material::SetShader(std::string_view shader) {
    _shader = shader;
    _found = nullptr;
}

const Shader& Material::GetShader() const {
    if (_found) return *_found;
    _found = Shader::Find(_shader);
    if (!_found) {
        LogError("[Material] '{}' needs the shader '{}', which does not exist", name, _shader);
        _found = Shader::Find("Lit");
    }
    return *_found;
}

const MaterialValues::Value* Material::Find(ValueName name) const {
    const Value* own = FindOwn(name);
    return own ? own : GetShader().defaults.Find(name);
}

MaterialValues& Material::Global() { return *s_global; }

std::shared_ptr<Material> LoadAsset(const Json& source, const Material*) {
    if (!source.IsText()) {
        auto material = std::make_shared<Material>();
        Read(source, *material);
        return material;
    }
    const std::string& path = source.AsText();
    auto known = s_loaded->find(path);
    if (known != s_loaded->end()) return known->second;
    std::string file = Assets::FindFile(path, {".json"});
    if (file.empty()) return nullptr;

    auto material = std::make_shared<Material>();
    material->name = std::filesystem::path(path).filename();
    Assets::InFile(file, [&] { Read(Json::Load(file), *material); });
    Assets::Remember(material.get(), path);
    return (*s_loaded)[path] = material;
}
