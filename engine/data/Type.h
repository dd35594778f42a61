// Values that are described once and used everywhere: JSON, wire bytes, copies, scene files, the console.
//
// A Type is a C++ type's table of operations, without template parameters. Those of plain types are here. A
// record lists its fields once, in its .cpp:
//
//     struct BrushStamp {                              // BrushStamp.h
//         Vector2 uv;
//         float radius = 0.1f;
//         RECORD(BrushStamp);
//     };
//     DESCRIBE_RECORD(BrushStamp, uv, radius)          // BrushStamp.cpp
//
// Lists and optional values of described types are described automatically.
#pragma once

#include "engine/base/ForEach.h"
#include "engine/math/Vector.h"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <iosfwd>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

class Json;
class JsonWriter;
class WireReader;
class WireWriter;
class Object;
struct Quaternion;
struct Curve;
struct Gradient;
enum class Ease : uint8_t;

// How JSON is read into values. Content files are read strictly: an unknown key is an error. Saves and
// settings from other versions aren't.
struct JsonReadContext {
    bool strict = false;
    // Finds what a reference in a content file refers to; null outside content files.
    class ReferenceResolver* references = nullptr;
};

class Type {
public:
    struct Field {
        const char* name;
        size_t offset;
        const Type& (*type)();
    };

    explicit Type(std::string name, size_t size) : name(std::move(name)), size(size) {}
    virtual ~Type() = default;

    const std::string name; // fixed: the same in every build
    const size_t size;

    virtual void Copy(void* to, const void* from) const = 0;
    virtual bool Equal(const void* a, const void* b) const = 0;
    virtual void Write(WireWriter& writer, const void* value) const = 0;
    virtual void Read(WireReader& reader, void* value) const = 0;
    virtual void WriteJson(JsonWriter& writer, const void* value) const = 0;
    virtual void ReadJson(const Json& json, void* value, const JsonReadContext& context) const = 0;
    virtual bool IsUnset(const void*) const { return false; } // if true, a record leaves the field out

    // Calls `visit` for each reference to an object inside the value. Used to make the references in a copy
    // of an object tree point to the copies.
    using ReferenceVisitor = std::function<void(Object*& reference)>;
    virtual bool HoldsReferences() const { return false; }
    virtual void VisitReferences(void*, const ReferenceVisitor&) const {}

    virtual std::span<const Field> Fields() const { return {}; }
    virtual std::span<const char* const> Names() const { return {}; } // of an enumeration's values, from 0
};

// Every described type has a function DescribeType, which TypeOf finds by its argument.
const Type& DescribeType(const bool*);
const Type& DescribeType(const uint8_t*);
const Type& DescribeType(const uint16_t*);
const Type& DescribeType(const int32_t*);
const Type& DescribeType(const uint32_t*);
const Type& DescribeType(const int64_t*);
const Type& DescribeType(const uint64_t*);
const Type& DescribeType(const float*);
const Type& DescribeType(const double*);
const Type& DescribeType(const std::string*);
const Type& DescribeType(const Vector2*);
const Type& DescribeType(const Vector3*);
const Type& DescribeType(const Vector4*);
const Type& DescribeType(const Vector2Int*);
const Type& DescribeType(const Vector3Int*);
const Type& DescribeType(const Quaternion*);
const Type& DescribeType(const Color*);
const Type& DescribeType(const Curve*);
const Type& DescribeType(const Gradient*);
const Type& DescribeType(const Ease*);
template <class T>
requires std::is_enum_v<T>
const Type& DescribeType(const T*);
template <class T>
const Type& DescribeType(const std::vector<T>*);
template <class T>
const Type& DescribeType(const std::optional<T>*);
template <class T>
const Type& DescribeType(const std::shared_ptr<T>*); // assets, see engine/objects/References.h

template <class T>
const Type& TypeOf() {
    return DescribeType(static_cast<const T*>(nullptr));
}

// An enumeration is sent and stored as its number. One declared with ENUM can also be given by name in
// content; its names are listed in order, from 0 and without gaps.
template <class T>
requires std::is_enum_v<T>
const Type& DescribeType(const T*) { return TypeOf<std::conditional_t<sizeof(T) == 1, uint8_t, int32_t>>(); }

const Type& MakeEnumType(const char* name, size_t size, std::span<const char* const> names);

template <class T>
constexpr bool AreInOrder(std::initializer_list<T> values) {
    int next = 0;
    for (T value : values)
        if (int(value) != next++) return false;
    return true;
}

#define ENUM(T) const Type& DescribeType(const T*)
#define DESCRIBE_ENUM(T, ...)                                                                                \
    const Type& DescribeType(const T*) {                                                                     \
        using enum T;                                                                                        \
        static_assert(AreInOrder({__VA_ARGS__}), "the names are not in the order of the enumeration");       \
        static const char* const names[] = {FOR_EACH(ENUM_NAME, __VA_ARGS__)};                               \
        static const Type& type = MakeEnumType(#T, sizeof(T), names);                                        \
        return type;                                                                                         \
    }
#define ENUM_NAME(name) #name,

// Records.
const Type& MakeRecordType(const char* name, size_t size, std::span<const Type::Field> fields);

#define RECORD(T) friend const Type& DescribeType(const T*)
#define DESCRIBE_RECORD(T, ...)                                                                              \
    const Type& DescribeType(const T*) {                                                                     \
        using Self = T;                                                                                      \
        static const Type::Field fields[] = {FOR_EACH(FIELD_ENTRY, __VA_ARGS__)};                            \
        static const Type& type = MakeRecordType(#T, sizeof(T), fields);                                     \
        return type;                                                                                         \
    }
#define FIELD_ENTRY(field) {#field, offsetof(Self, field), &TypeOf<decltype(Self::field)>},

// Lists.
struct ListOperations {
    size_t (*size)(const void*);
    void (*resize)(void*, size_t);
    void* (*element)(void*, size_t);
};
const Type& MakeListType(const Type& element, size_t size, ListOperations operations);

template <class T>
const Type& DescribeType(const std::vector<T>*) {
    using List = std::vector<T>;
    static const Type& type =
        MakeListType(TypeOf<T>(), sizeof(List),
                     {[](const void* list) { return static_cast<const List*>(list)->size(); },
                      [](void* list, size_t size) { static_cast<List*>(list)->resize(size); },
                      [](void* list, size_t i) -> void* { return &(*static_cast<List*>(list))[i]; }});
    return type;
}

// Values that can be unset: left out of a record's JSON, absent on the wire.
struct OptionalOperations {
    void* (*value)(void*); // null if unset
    void* (*set)(void*);   // creates a default value
    void (*unset)(void*);
};
const Type& MakeOptionalType(const Type& value, size_t size, OptionalOperations operations);

template <class T>
const Type& DescribeType(const std::optional<T>*) {
    using Optional = std::optional<T>;
    static const Type& type =
        MakeOptionalType(TypeOf<T>(), sizeof(Optional),
                         {[](void* value) -> void* {
                              auto& optional = *static_cast<Optional*>(value);
                              return optional ? &*optional : nullptr;
                          },
                          [](void* value) -> void* { return &static_cast<Optional*>(value)->emplace(); },
                          [](void* value) { static_cast<Optional*>(value)->reset(); }});
    return type;
}

// Records as JSON text, without white space unless `indented`.
std::string ToJson(const Type& type, const void* value, bool indented = false);
void FromJson(const Type& type, std::string_view text, void* value, std::string_view source = "json");

template <class T>
std::string ToJson(const T& value, bool indented = false) {
    return ToJson(TypeOf<T>(), &value, indented);
}

// Failing tests print described values as JSON. Those of the standard library are left to it.
template <class T>
requires std::is_class_v<T> && (!requires { typename T::value_type; }) &&
         (!requires { typename T::element_type; }) && requires(const T* value) { DescribeType(value); }
std::ostream& operator<<(std::ostream& out, const T& value) {
    return out << ToJson(value);
}

// Throws JsonError. Missing keys keep their defaults, unknown ones are ignored.
template <class T>
T FromJson(std::string_view text, std::string_view source = "json") {
    T value;
    FromJson(TypeOf<T>(), text, &value, source);
    return value;
}

#pragma clang diagnostic ignored "-Winvalid-offsetof"
