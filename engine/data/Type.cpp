#include "engine/data/Type.h"

#include "engine/data/Colors.h"
#include "engine/data/Json.h"
#include "engine/data/Wire.h"
#include "engine/math/Quaternion.h"

#include <cstring>
#include <fmt/ranges.h>

namespace {

// A value that C++ itself can copy and compare, and whose other four operations are given.
template <class T>
class PlainType : public Type {
public:
    PlainType(const char* name) : Type(name, sizeof(T)) {}

    void Copy(void* to, const void* from) const override { At(to) = At(from); }
    bool Equal(const void* a, const void* b) const override { return At(a) == At(b); }

protected:
    static T& At(void* value) { return *static_cast<T*>(value); }
    static const T& At(const void* value) { return *static_cast<const T*>(value); }
};

class BoolType : public PlainType<bool> {
public:
    using PlainType::PlainType;
    void Write(WireWriter& writer, const void* value) const override { writer.Bool(At(value)); }
    void Read(WireReader& reader, void* value) const override { At(value) = reader.Bool(); }
    void WriteJson(JsonWriter& writer, const void* value) const override { writer.Bool(At(value)); }
    void ReadJson(const Json& json, void* value, const JsonReadContext&) const override {
        At(value) = json.AsBool();
    }
};

template <class T>
class IntegerType : public PlainType<T> {
public:
    using PlainType<T>::PlainType, PlainType<T>::At;

    void Write(WireWriter& writer, const void* value) const override {
        if constexpr (sizeof(T) == 1)
            writer.Byte(At(value));
        else if constexpr (sizeof(T) == 2)
            writer.Fixed16(At(value));
        else if constexpr (std::is_signed_v<T>)
            writer.VarInt(At(value));
        else
            writer.VarUint(At(value));
    }
    void Read(WireReader& reader, void* value) const override {
        if constexpr (sizeof(T) == 1)
            At(value) = reader.Byte();
        else if constexpr (sizeof(T) == 2)
            At(value) = reader.Fixed16();
        else if constexpr (std::is_signed_v<T>)
            At(value) = T(reader.VarInt());
        else
            At(value) = T(reader.VarUint());
    }
    void WriteJson(JsonWriter& writer, const void* value) const override {
        if constexpr (std::is_signed_v<T>)
            writer.Integer(At(value));
        else
            writer.Unsigned(At(value));
    }
    void ReadJson(const Json& json, void* value, const JsonReadContext&) const override {
        if constexpr (std::is_signed_v<T>)
            Store(json, value, json.AsInteger());
        else
            Store(json, value, json.AsUnsigned());
    }

private:
    template <class Wide>
    static void Store(const Json& json, void* value, Wide number) {
        if (Wide(T(number)) != number) json.Fail("the number is out of range for this field");
        At(value) = T(number);
    }
};

template <class T>
class FloatType : public PlainType<T> {
public:
    using PlainType<T>::PlainType, PlainType<T>::At;

    void Write(WireWriter& writer, const void* value) const override {
        if constexpr (sizeof(T) == 4)
            writer.Float(At(value));
        else
            writer.Double(At(value));
    }
    void Read(WireReader& reader, void* value) const override {
        if constexpr (sizeof(T) == 4)
            At(value) = reader.Float();
        else
            At(value) = reader.Double();
    }
    void WriteJson(JsonWriter& writer, const void* value) const override {
        if constexpr (sizeof(T) == 4)
            writer.Float(At(value));
        else
            writer.Real(At(value));
    }
    void ReadJson(const Json& json, void* value, const JsonReadContext&) const override {
        At(value) = T(json.AsReal());
    }
};

class TextType : public PlainType<std::string> {
public:
    using PlainType::PlainType;
    void Write(WireWriter& writer, const void* value) const override { writer.Text(At(value)); }
    void Read(WireReader& reader, void* value) const override { At(value) = reader.Text(); }
    void WriteJson(JsonWriter& writer, const void* value) const override { writer.Text(At(value)); }
    void ReadJson(const Json& json, void* value, const JsonReadContext&) const override {
        At(value) = json.IsNull() ? "" : json.AsText();
    }
};

// Vectors: `count` consecutive numbers of one kind. They are {"x":…,"y":…} in JSON; content can also have
// [x, y], or "#8a7f70" for colours.
template <class Vector, class Number>
class VectorType : public PlainType<Vector> {
public:
    static constexpr size_t Count = sizeof(Vector) / sizeof(Number);
    using PlainType<Vector>::At;

    VectorType(const char* name, const char* axes = "xyzw") : PlainType<Vector>(name), _axes(axes) {}

    void Write(WireWriter& writer, const void* value) const override {
        for (size_t i = 0; i < Count; ++i) {
            if constexpr (std::is_same_v<Number, float>)
                writer.Float(Numbers(value)[i]);
            else
                writer.Fixed32(uint32_t(Numbers(value)[i]));
        }
    }
    void Read(WireReader& reader, void* value) const override {
        for (size_t i = 0; i < Count; ++i) {
            if constexpr (std::is_same_v<Number, float>)
                Numbers(value)[i] = reader.Float();
            else
                Numbers(value)[i] = Number(reader.Fixed32());
        }
    }
    void WriteJson(JsonWriter& writer, const void* value) const override {
        writer.BeginObject();
        for (size_t i = 0; i < Count; ++i) {
            writer.Key({&_axes[i], 1});
            if constexpr (std::is_same_v<Number, float>)
                writer.Float(Numbers(value)[i]);
            else
                writer.Integer(Numbers(value)[i]);
        }
        writer.EndObject();
    }
    void ReadJson(const Json& json, void* value, const JsonReadContext& context) const override {
        if constexpr (std::is_same_v<Vector, Color>) {
            if (json.IsText()) {
                std::optional<Color> color = ParseColor(json.AsText());
                if (!color) json.Fail("a colour looks like \"#8a7f70\"");
                At(value) = *color;
                return;
            }
        }
        if (json.IsList()) {
            const auto& elements = json.Elements();
            bool alphaLeftOut = std::is_same_v<Vector, Color> && elements.size() == 3;
            if (elements.size() != Count && !alphaLeftOut)
                json.Fail(fmt::format("expected {} numbers, not {}", Count, elements.size()));
            for (size_t i = 0; i < elements.size(); ++i) ReadNumber(elements[i], Numbers(value)[i]);
            return;
        }
        for (const auto& [key, number] : json.GetMembers()) {
            size_t axis = key.size() == 1 ? std::string_view(_axes, Count).find(key) : Count;
            if (axis < Count)
                ReadNumber(number, Numbers(value)[axis]);
            else if (context.strict)
                number.Fail(fmt::format("{} has no field '{}'", this->name, key));
        }
    }

private:
    static void ReadNumber(const Json& json, Number& number) {
        if constexpr (std::is_same_v<Number, float>)
            number = float(json.AsReal());
        else
            number = Number(json.AsInteger());
    }
    static Number* Numbers(void* value) { return static_cast<Number*>(value); }
    static const Number* Numbers(const void* value) { return static_cast<const Number*>(value); }

    const char* _axes;
};

class EnumType : public Type {
public:
    EnumType(const char* name, const Type& number, std::span<const char* const> names)
        : Type(name, number.size), _number(number), _names(names) {}

    void Copy(void* to, const void* from) const override { _number.Copy(to, from); }
    bool Equal(const void* a, const void* b) const override { return _number.Equal(a, b); }
    void Write(WireWriter& writer, const void* value) const override { _number.Write(writer, value); }
    void Read(WireReader& reader, void* value) const override {
        int32_t number = 0;
        _number.Read(reader, &number);
        if (!HasName(number)) throw WireError(fmt::format("{} is not a {}", number, name));
        _number.Copy(value, &number);
    }
    void WriteJson(JsonWriter& writer, const void* value) const override { _number.WriteJson(writer, value); }
    void ReadJson(const Json& json, void* value, const JsonReadContext& context) const override {
        if (!json.IsText()) {
            int32_t number = 0;
            _number.ReadJson(json, &number, context);
            if (!HasName(number)) json.Fail(fmt::format("{} is not a {}", number, name));
            return _number.Copy(value, &number);
        }
        for (size_t i = 0; i < _names.size(); ++i)
            if (json.AsText() == _names[i]) return _number.ReadJson(Json(int(i)), value, context);
        json.Fail(fmt::format("'{}' is not a {}; known: {}", json.AsText(), name, fmt::join(_names, ", ")));
    }

    std::span<const char* const> Names() const override { return _names; }

private:
    bool HasName(int32_t number) const { return number >= 0 && size_t(number) < _names.size(); }

    const Type& _number; // one byte or four
    std::span<const char* const> _names;
};

class RecordType : public Type {
public:
    RecordType(const char* name, size_t size, std::span<const Field> fields)
        : Type(name, size), _fields(fields) {
        for (const Field& field : fields) _holdsReferences |= field.type().HoldsReferences();
    }

    std::span<const Field> Fields() const override { return _fields; }

    void Copy(void* to, const void* from) const override {
        for (const Field& field : _fields) field.type().Copy(At(to, field), At(from, field));
    }
    bool Equal(const void* a, const void* b) const override {
        for (const Field& field : _fields)
            if (!field.type().Equal(At(a, field), At(b, field))) return false;
        return true;
    }
    void Write(WireWriter& writer, const void* value) const override {
        for (const Field& field : _fields) field.type().Write(writer, At(value, field));
    }
    void Read(WireReader& reader, void* value) const override {
        for (const Field& field : _fields) field.type().Read(reader, At(value, field));
    }
    void WriteJson(JsonWriter& writer, const void* value) const override {
        writer.BeginObject();
        for (const Field& field : _fields) {
            if (field.type().IsUnset(At(value, field))) continue;
            writer.Key(field.name);
            field.type().WriteJson(writer, At(value, field));
        }
        writer.EndObject();
    }
    void ReadJson(const Json& json, void* value, const JsonReadContext& context) const override {
        const auto& members = json.GetMembers();
        for (size_t i = 0; i < members.size(); ++i) {
            const auto& [key, member] = members[i];
            if (const Field* field = Find(key, i))
                field->type().ReadJson(member, At(value, *field), context);
            else if (context.strict)
                member.Fail(fmt::format("{} has no field '{}'", name, key));
        }
    }

    bool HoldsReferences() const override { return _holdsReferences; }
    void VisitReferences(void* value, const ReferenceVisitor& visit) const override {
        for (const Field& field : _fields)
            if (field.type().HoldsReferences()) field.type().VisitReferences(At(value, field), visit);
    }

private:
    // Fields usually come in their declared order, so the place in the file is the first guess.
    const Field* Find(std::string_view key, size_t guess) const {
        if (guess < _fields.size() && key == _fields[guess].name) return &_fields[guess];
        for (const Field& field : _fields)
            if (key == field.name) return &field;
        return nullptr;
    }
    static void* At(void* value, const Field& field) { return static_cast<char*>(value) + field.offset; }
    static const void* At(const void* value, const Field& field) {
        return static_cast<const char*>(value) + field.offset;
    }

    std::span<const Field> _fields;
    bool _holdsReferences = false;
};

class ListType : public Type {
public:
    ListType(const Type& element, size_t size, ListOperations operations)
        : Type("list of " + element.name, size), _element(element), _list(operations),
          _bytes(&element == &TypeOf<uint8_t>()) {}

    void Copy(void* to, const void* from) const override {
        size_t count = _list.size(from);
        _list.resize(to, count);
        for (size_t i = 0; i < count; ++i) _element.Copy(_list.element(to, i), At(from, i));
    }
    bool Equal(const void* a, const void* b) const override {
        size_t count = _list.size(a);
        if (count != _list.size(b)) return false;
        for (size_t i = 0; i < count; ++i)
            if (!_element.Equal(At(a, i), At(b, i))) return false;
        return true;
    }
    void Write(WireWriter& writer, const void* value) const override {
        size_t count = _list.size(value);
        if (_bytes)
            return writer.ByteArray({static_cast<const uint8_t*>(count ? At(value, 0) : nullptr), count});
        writer.Count(count);
        for (size_t i = 0; i < count; ++i) _element.Write(writer, At(value, i));
    }
    void Read(WireReader& reader, void* value) const override {
        if (_bytes) {
            std::span<const uint8_t> bytes = reader.ByteArray();
            _list.resize(value, bytes.size());
            if (!bytes.empty()) std::memcpy(_list.element(value, 0), bytes.data(), bytes.size());
            return;
        }
        // The list grows as elements actually arrive, so that a message can't claim more memory than it
        // brings.
        size_t count = reader.Count(), size = 0;
        _list.resize(value, 0);
        for (size_t i = 0; i < count; ++i) {
            if (i == size) _list.resize(value, size = std::min(count, std::max<size_t>(1024, 2 * i)));
            _element.Read(reader, _list.element(value, i));
        }
    }
    void WriteJson(JsonWriter& writer, const void* value) const override {
        writer.BeginList();
        for (size_t i = 0, count = _list.size(value); i < count; ++i)
            _element.WriteJson(writer, At(value, i));
        writer.EndList();
    }
    void ReadJson(const Json& json, void* value, const JsonReadContext& context) const override {
        _list.resize(value, 0);
        if (json.IsNull()) return;
        const auto& elements = json.Elements();
        _list.resize(value, elements.size());
        for (size_t i = 0; i < elements.size(); ++i)
            _element.ReadJson(elements[i], _list.element(value, i), context);
    }

    bool HoldsReferences() const override { return _element.HoldsReferences(); }
    void VisitReferences(void* value, const ReferenceVisitor& visit) const override {
        for (size_t i = 0, count = _list.size(value); i < count; ++i)
            _element.VisitReferences(_list.element(value, i), visit);
    }

private:
    const void* At(const void* list, size_t i) const { return _list.element(const_cast<void*>(list), i); }

    const Type& _element;
    ListOperations _list;
    bool _bytes;
};

class OptionalType : public Type {
public:
    OptionalType(const Type& value, size_t size, OptionalOperations operations)
        : Type("optional " + value.name, size), _value(value), _optional(operations) {}

    void Copy(void* to, const void* from) const override {
        if (const void* value = At(from))
            _value.Copy(_optional.set(to), value);
        else
            _optional.unset(to);
    }
    bool Equal(const void* a, const void* b) const override {
        const void *left = At(a), *right = At(b);
        return left && right ? _value.Equal(left, right) : left == right;
    }
    // Lists and texts have their own form for "absent", an initial count of zero; others get a flag.
    void Write(WireWriter& writer, const void* value) const override {
        const void* set = At(value);
        if (set) {
            if (!CountsItself()) writer.Bool(true);
            _value.Write(writer, set);
        } else if (&_value == &TypeOf<std::string>()) {
            writer.AbsentText();
        } else {
            writer.Byte(0);
        }
    }
    void Read(WireReader& reader, void* value) const override {
        if (CountsItself() ? ReadsAbsent(reader) : !reader.Bool()) return _optional.unset(value);
        _value.Read(reader, _optional.set(value));
    }
    bool IsUnset(const void* value) const override { return !At(value); }
    void WriteJson(JsonWriter& writer, const void* value) const override {
        if (const void* set = At(value))
            _value.WriteJson(writer, set);
        else
            writer.Null();
    }
    void ReadJson(const Json& json, void* value, const JsonReadContext& context) const override {
        if (json.IsNull()) return _optional.unset(value);
        _value.ReadJson(json, _optional.set(value), context);
    }

    bool HoldsReferences() const override { return _value.HoldsReferences(); }
    void VisitReferences(void* value, const ReferenceVisitor& visit) const override {
        if (void* set = _optional.value(value)) _value.VisitReferences(set, visit);
    }

private:
    bool CountsItself() const {
        return &_value == &TypeOf<std::string>() || dynamic_cast<const ListType*>(&_value);
    }
    // Looks at the count without consuming it, unless it means "absent".
    bool ReadsAbsent(WireReader& reader) const {
        WireReader ahead = reader;
        bool absent = &_value == &TypeOf<std::string>() ? ahead.Fixed16() == 0 : ahead.Byte() == 0;
        if (absent) reader = ahead;
        return absent;
    }
    const void* At(const void* value) const { return _optional.value(const_cast<void*>(value)); }

    const Type& _value;
    OptionalOperations _optional;
};

// Tables are created on first use, and live as long as the program.
template <class T, class... Args>
const Type& Keep(Args&&... args) {
    return *new T(std::forward<Args>(args)...);
}
}

#define PLAIN(T, Class, ...)                                                                                 \
    const Type& DescribeType(const T*) {                                                                     \
        static const Class type(__VA_ARGS__);                                                                \
        return type;                                                                                         \
    }
using VectorOf2 = VectorType<Vector2, float>;
using VectorOf3 = VectorType<Vector3, float>;
using VectorOf4 = VectorType<Vector4, float>;
using VectorOf2Int = VectorType<Vector2Int, int>;
using VectorOf3Int = VectorType<Vector3Int, int>;
using RotationType = VectorType<Quaternion, float>;
using ColorType = VectorType<Color, float>;

PLAIN(bool, BoolType, "bool")
PLAIN(uint8_t, IntegerType<uint8_t>, "byte")
PLAIN(uint16_t, IntegerType<uint16_t>, "uint16")
PLAIN(int32_t, IntegerType<int32_t>, "int")
PLAIN(uint32_t, IntegerType<uint32_t>, "uint")
PLAIN(int64_t, IntegerType<int64_t>, "int64")
PLAIN(uint64_t, IntegerType<uint64_t>, "uint64")
PLAIN(float, FloatType<float>, "float")
PLAIN(double, FloatType<double>, "double")
PLAIN(std::string, TextType, "text")
PLAIN(Vector2, VectorOf2, "Vector2")
PLAIN(Vector3, VectorOf3, "Vector3")
PLAIN(Vector4, VectorOf4, "Vector4")
PLAIN(Vector2Int, VectorOf2Int, "Vector2Int")
PLAIN(Vector3Int, VectorOf3Int, "Vector3Int")
PLAIN(Quaternion, RotationType, "Quaternion")
PLAIN(Color, ColorType, "Color", "rgba")

const Type& MakeEnumType(const char* name, size_t size, std::span<const char* const> names) {
    return Keep<EnumType>(name, size == 1 ? TypeOf<uint8_t>() : TypeOf<int32_t>(), names);
}

const Type& MakeRecordType(const char* name, size_t size, std::span<const Type::Field> fields) {
    return Keep<RecordType>(name, size, fields);
}

const Type& MakeListType(const Type& element, size_t size, ListOperations operations) {
    return Keep<ListType>(element, size, operations);
}

const Type& MakeOptionalType(const Type& value, size_t size, OptionalOperations operations) {
    return Keep<OptionalType>(value, size, operations);
}

std::string ToJson(const Type& type, const void* value, bool indented) {
    JsonWriter writer(indented);
    type.WriteJson(writer, value);
    return std::move(writer.text);
}

void FromJson(const Type& type, std::string_view text, void* value, std::string_view source) {
    Json json = Json::Parse(text, source);
    try {
        type.ReadJson(json, value, {});
    } catch (const JsonError& error) {
        throw JsonError(fmt::format("{}: {}", source, error.what()));
    }
}
