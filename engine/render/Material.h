// What a surface looks like: a shader by its name, and values for it. In content files:
//
//     {"shader": "Tiles", "_BaseColor": "#d8d2c4", "_Roughness": 0.4, "_EMISSION": true, "_BaseMap":
//     "Textures/Sign"}
//
// Numbers, lists of up to four numbers, colours as the eye sees them ("#rrggbb"), textures by path, and
// keywords as true or false.
#pragma once

#include "engine/base/Counted.h"
#include "engine/data/Json.h"
#include "engine/render/MaterialValues.h"

class Shader;

class Material : public MaterialValues, public Counted<Material> {
public:
    Material() = default;
    explicit Material(std::string_view shader) : _shader(shader) {}

    std::string name;

    void SetShader(std::string_view shader);
    const Shader& GetShader() const; // "Lit" when there is none of that name

    // What is not set here reads as the shader's own default.
    const Value* Find(ValueName name) const override;

    // Values that hold for everything the current peer draws, unless something nearer sets them.
    static MaterialValues& Global();

private:
    std::string _shader = "Lit";
    mutable const Shader* _found = nullptr;
};

std::shared_ptr<Material> LoadAsset(const Json& source, const Material*);
