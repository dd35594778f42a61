// What a surface looks like: a shader's name, and values for it. In content files:
//
//     {"shader": "Tiles", "_BaseColor": "#d8d2c4", "_Roughness": 0.4, "_EMISSION": true, "_BaseMap":
//     "Textures/Sign"}
//
// Numbers, lists of up to four numbers, sRGB colours ("#rrggbb"), textures as paths, and keywords as true or
// false.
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
    const Shader& GetShader() const; // "Lit" if there is none by that name

    // Values that aren't set here read as the shader's defaults.
    const Value* Find(ValueName name) const override;

    // Values for everything that the current peer draws, unless something closer sets them.
    static MaterialValues& Global();

private:
    std::string _shader = "Lit";
    mutable const Shader* _found = nullptr;
};

std::shared_ptr<Material> LoadAsset(const Json& source, const Material*);
