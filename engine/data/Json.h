// JSON as a free tree, for files that are not described records, and as the step between a file's text and
// described values. Comments are allowed; each value knows its line. Whole numbers stay exact up to 64 bits.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// What is wrong with a text, as "source:line: reason" where these are known.
struct JsonError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

class Json {
public:
    enum class Kind : uint8_t { Null, Bool, Integer, Unsigned, Real, Text, List, Object };
    using Members = std::vector<std::pair<std::string, Json>>;

    Json() = default;
    Json(bool value) : _kind(Kind::Bool), _integer(value) {}
    Json(int value) : _kind(Kind::Integer), _integer(value) {}
    Json(int64_t value) : _kind(Kind::Integer), _integer(value) {}
    Json(uint64_t value) : _kind(Kind::Unsigned), _integer(int64_t(value)) {}
    Json(double value) : _kind(Kind::Real), _real(value) {}
    Json(std::string value) : _kind(Kind::Text), _text(std::move(value)) {}
    Json(std::string_view value) : Json(std::string(value)) {}
    Json(const char* value) : Json(std::string(value)) {}
    static Json List() { return Json(Kind::List); }
    static Json Object() { return Json(Kind::Object); }

    // Throws JsonError with the source's name, the line and the reason.
    static Json Parse(std::string_view text, std::string_view source = "json");
    static Json Load(const std::string& path); // throws also when the file cannot be read
    std::string Dump(bool indented = false) const;

    Kind GetKind() const { return _kind; }
    int Line() const { return _line; }
    void SetLine(int line) { _line = line; }
    bool IsNull() const { return _kind == Kind::Null; }
    bool IsNumber() const { return _kind >= Kind::Integer && _kind <= Kind::Real; }
    bool IsText() const { return _kind == Kind::Text; }
    bool IsList() const { return _kind == Kind::List; }
    bool IsObject() const { return _kind == Kind::Object; }

    // These throw JsonError, with the line, when the value is of another kind or out of range.
    bool AsBool() const;
    int64_t AsInteger() const;
    uint64_t AsUnsigned() const;
    double AsReal() const;
    const std::string& AsText() const;
    const std::vector<Json>& Elements() const;
    const Members& GetMembers() const;

    // A member of an object, or none.
    const Json* Find(std::string_view key) const;
    const Json& operator[](std::string_view key) const; // null, with this object's line, if it has none

    // Throws at the first member with another key: content with a slip in a key must not load without that part.
    void CheckKeys(std::string_view what, std::initializer_list<std::string_view> known) const;

    void Add(Json element) { _elements.push_back(std::move(element)); }
    void Set(std::string key, Json value);    // replaces a member of that name
    void Append(std::string key, Json value); // without looking for one; the last of a name counts

    [[noreturn]] void Fail(std::string_view reason) const; // throws JsonError with this value's line

private:
    explicit Json(Kind kind) : _kind(kind) {}

    Kind _kind = Kind::Null;
    int _line = 0;
    union {
        int64_t _integer = 0;
        double _real;
    };
    std::string _text;
    std::vector<Json> _elements;
    Members _members;
};

// Writes JSON text piece by piece; separators and indentation come by themselves.
class JsonWriter {
public:
    explicit JsonWriter(bool indented = false) : _indented(indented) {}

    std::string text;

    void BeginObject() { Open('{'); }
    void EndObject() { Close('}'); }
    void BeginList() { Open('['); }
    void EndList() { Close(']'); }
    void Key(std::string_view key);
    void Null() { Value("null"); }
    void Bool(bool value) { Value(value ? "true" : "false"); }
    void Integer(int64_t value);
    void Unsigned(uint64_t value);
    // The shortest text that reads back equal. What is not finite becomes the text "NaN", "Infinity" or
    // "-Infinity", which reads back too: one odd number must not cost a whole save.
    void Float(float value);
    void Real(double value);
    void Text(std::string_view value);

private:
    void Open(char bracket);
    void Close(char bracket);
    void Value(std::string_view value);
    void Separate();
    void Quote(std::string_view value);
    void NewLine();
    template <class T>
    void Number(T value);

    bool _indented;
    bool _first = true, _afterKey = false;
    int _depth = 0;
};
