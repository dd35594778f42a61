// Values that shaders read, by name: numbers, colours, vectors, lists of vectors (a matrix is four), textures
// and keywords. The same name can be set at four levels: globally, in a material, for one renderer, and for
// one of its slots. The last of these wins.
#pragma once

#include "engine/math/Matrix.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

class Texture;

// A value's name, kept as a number.
class ValueName {
public:
    ValueName(const char* name) : ValueName(std::string_view(name)) {}
    ValueName(std::string_view name);
    ValueName(const std::string& name) : ValueName(std::string_view(name)) {}

    int Number() const { return _number; }
    const std::string& Text() const;
    bool operator==(const ValueName&) const = default;

private:
    int _number;
};

class MaterialValues {
public:
    virtual ~MaterialValues() = default;

    struct Value {
        enum Kind : uint8_t { Vector, List, Picture, Keyword };
        ValueName name;
        Kind kind;
        Vector4 vector; // a number is in x, and so is a keyword's state
        std::vector<Vector4> list;
        std::shared_ptr<Texture> texture;
    };

    void Set(ValueName name, float value) { Set(name, Vector4(value, 0, 0, 0)); }
    void Set(ValueName name, Color value) { Set(name, Vector4(value.r, value.g, value.b, value.a)); }
    void Set(ValueName name, Vector4 value);
    void Set(ValueName name, std::vector<Vector4> values);
    void Set(ValueName name, const Matrix4& matrix);
    void Set(ValueName name, std::shared_ptr<Texture> texture);
    void SetKeyword(ValueName name, bool on);

    virtual const Value* Find(ValueName name) const { return FindOwn(name); }
    const Value* FindOwn(ValueName name) const;
    bool Has(ValueName name) const { return Find(name) != nullptr; }
    Vector4 GetVector(ValueName name, Vector4 otherwise = {}) const;
    Color GetColor(ValueName name, Color otherwise = {}) const;
    float GetFloat(ValueName name, float otherwise = 0) const {
        return GetVector(name, {otherwise, 0, 0, 0}).x;
    }

    void Remove(ValueName name);
    void Clear() { _values.clear(), ++_version; }
    bool IsEmpty() const { return _values.empty(); }
    const std::vector<Value>& All() const { return _values; }
    uint32_t Version() const { return _version; }

private:
    Value& Make(ValueName name, Value::Kind kind);

    std::vector<Value> _values; // few, so a linear search will do
    uint32_t _version = 1;
};
