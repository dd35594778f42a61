#include "engine/data/Json.h"

#include "engine/data/Unicode.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <fmt/format.h>
#include <fstream>
#include <nlohmann/json.hpp>
#include <sstream>

namespace {

// The line of the last character read. The parser reads one character past each number, so a line break only
// counts once something after it is read.
struct LineCounter {
    int line = 1;
    bool ended = false;
};

// Passes the text on to the parser and counts its lines along the way.
struct CountingIterator {
    using iterator_category = std::input_iterator_tag;
    using value_type = char;
    using difference_type = std::ptrdiff_t;
    using pointer = const char*;
    using reference = const char&;

    const char* at;
    LineCounter* lines;

    const char& operator*() const {
        lines->line += lines->ended;
        lines->ended = *at == '\n';
        return *at;
    }
    CountingIterator& operator++() {
        ++at;
        return *this;
    }
    CountingIterator operator++(int) {
        CountingIterator before = *this;
        ++*this;
        return before;
    }
    bool operator==(const CountingIterator& other) const { return at == other.at; }
    bool operator!=(const CountingIterator& other) const { return at != other.at; }
};

// Builds the tree from the parser's events. Only this file uses the parser.
class TreeBuilder : public nlohmann::json_sax<nlohmann::json> {
public:
    Json root;
    LineCounter lines;
    std::string error;

    bool null() override { return Put(Json()); }
    bool boolean(bool value) override { return Put(Json(value)); }
    bool number_integer(number_integer_t value) override { return Put(Json(int64_t(value))); }
    bool number_unsigned(number_unsigned_t value) override {
        return Put(value <= INT64_MAX ? Json(int64_t(value)) : Json(uint64_t(value)));
    }
    bool number_float(number_float_t value, const string_t&) override { return Put(Json(value)); }
    bool string(string_t& value) override { return Put(Json(std::move(value))); }
    bool binary(binary_t&) override { return false; }
    bool key(string_t& value) override {
        _keys.back() = std::move(value);
        return true;
    }
    bool start_object(size_t) override { return Begin(Json::Object()); }
    bool start_array(size_t) override { return Begin(Json::List()); }
    bool end_object() override { return End(); }
    bool end_array() override { return End(); }
    bool parse_error(size_t, const std::string&, const nlohmann::detail::exception& exception) override {
        // The message starts with the parser's own name for the error and its position, which we report
        // ourselves.
        error = exception.what();
        if (size_t colon = error.find(": "); colon != std::string::npos) error.erase(0, colon + 2);
        constexpr size_t Longest = 200; // it quotes the text so far, which can be a whole world
        if (error.size() > Longest) error = error.substr(0, Longest) + "…";
        return false;
    }

private:
    bool Refuse(const char* reason) {
        error = reason;
        return false;
    }

    bool Begin(Json value) {
        if (_open.size() >= 200) return Refuse("values are nested too deeply");
        value.SetLine(lines.line);
        _open.push_back(std::move(value));
        _keys.emplace_back();
        return true;
    }

    bool End() {
        Json value = std::move(_open.back());
        _open.pop_back();
        _keys.pop_back();
        return Place(std::move(value));
    }

    bool Put(Json value) {
        value.SetLine(lines.line);
        return Place(std::move(value));
    }

    // A value can take fifty times as much memory as its text.
    bool Place(Json value) {
        constexpr int Most = 10'000'000;
        if (++_count > Most) return Refuse("there are too many values");
        if (_open.empty())
            root = std::move(value);
        else if (_open.back().IsList())
            _open.back().Add(std::move(value));
        else
            _open.back().Append(std::move(_keys.back()), std::move(value));
        return true;
    }

    std::vector<Json> _open;
    std::vector<std::string> _keys;
    int _count = 0;
};

const char* NameOf(Json::Kind kind) {
    static const char* names[] = {"null",     "true or false", "a number", "a number",
                                  "a number", "a text",        "a list",   "an object"};
    return names[int(kind)];
}
}

Json Json::Parse(std::string_view text, std::string_view source) {
    TreeBuilder builder;
    CountingIterator begin{text.data(), &builder.lines}, end{text.data() + text.size(), &builder.lines};
    constexpr bool strict = true, comments = true;
    if (!nlohmann::json::sax_parse(begin, end, &builder, nlohmann::json::input_format_t::json, strict,
                                   comments))
        throw JsonError(fmt::format("{}:{}: {}", source, builder.lines.line, builder.error));
    return std::move(builder.root);
}

Json Json::Load(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    if (!file) throw JsonError(fmt::format("{}: the file cannot be read", path));
    std::stringstream text;
    text << file.rdbuf();
    return Parse(text.str(), path);
}

std::string Json::Dump(bool indented) const {
    JsonWriter writer(indented);
    auto write = [&](auto& self, const Json& json) -> void {
        switch (json._kind) {
        case Kind::Null: return writer.Null();
        case Kind::Bool: return writer.Bool(json._integer != 0);
        case Kind::Integer: return writer.Integer(json._integer);
        case Kind::Unsigned: return writer.Unsigned(uint64_t(json._integer));
        case Kind::Real: return writer.Real(json._real);
        case Kind::Text: return writer.Text(json._text);
        case Kind::List:
            writer.BeginList();
            for (const Json& element : json._elements) self(self, element);
            return writer.EndList();
        case Kind::Object:
            writer.BeginObject();
            for (const auto& [key, value] : json._members) {
                writer.Key(key);
                self(self, value);
            }
            return writer.EndObject();
        }
    };
    write(write, *this);
    return std::move(writer.text);
}

void Json::Fail(std::string_view reason) const {
    throw JsonError(_line ? fmt::format("line {}: {}", _line, reason) : std::string(reason));
}

bool Json::AsBool() const {
    if (_kind != Kind::Bool) Fail(fmt::format("expected true or false, not {}", NameOf(_kind)));
    return _integer != 0;
}

int64_t Json::AsInteger() const {
    if (_kind == Kind::Integer) return _integer;
    if (_kind == Kind::Real && std::abs(_real) < 9e15 && _real == std::floor(_real)) return int64_t(_real);
    Fail(fmt::format("expected a whole number, not {}", IsNumber() ? "this one" : NameOf(_kind)));
}

uint64_t Json::AsUnsigned() const {
    if (_kind == Kind::Unsigned) return uint64_t(_integer);
    int64_t value = AsInteger();
    if (value < 0) Fail("expected a number that is not negative");
    return uint64_t(value);
}

double Json::AsReal() const {
    if (_kind == Kind::Real) return _real;
    if (_kind == Kind::Integer) return double(_integer);
    if (_kind == Kind::Unsigned) return double(uint64_t(_integer));
    if (_text == "NaN") return NAN;
    if (_text == "Infinity") return INFINITY;
    if (_text == "-Infinity") return -INFINITY;
    Fail(fmt::format("expected a number, not {}", NameOf(_kind)));
}

const std::string& Json::AsText() const {
    if (_kind != Kind::Text) Fail(fmt::format("expected a text, not {}", NameOf(_kind)));
    return _text;
}

const std::vector<Json>& Json::Elements() const {
    if (_kind != Kind::List) Fail(fmt::format("expected a list, not {}", NameOf(_kind)));
    return _elements;
}

const Json::Members& Json::GetMembers() const {
    if (_kind != Kind::Object) Fail(fmt::format("expected an object, not {}", NameOf(_kind)));
    return _members;
}

const Json* Json::Find(std::string_view key) const {
    for (auto member = _members.rbegin(); member != _members.rend(); ++member)
        if (member->first == key) return &member->second;
    return nullptr;
}

const Json& Json::operator[](std::string_view key) const {
    if (const Json* found = Find(key)) return *found;
    static thread_local Json none;
    none._line = _line;
    return none;
}

void Json::CheckKeys(std::string_view what, std::initializer_list<std::string_view> known) const {
    for (const auto& [key, value] : GetMembers())
        if (std::find(known.begin(), known.end(), key) == known.end())
            value.Fail(fmt::format("a {} has no '{}'", what, key));
}

void Json::Set(std::string key, Json value) {
    for (auto member = _members.rbegin(); member != _members.rend(); ++member)
        if (member->first == key) {
            member->second = std::move(value);
            return;
        }
    Append(std::move(key), std::move(value));
}

void Json::Append(std::string key, Json value) { _members.emplace_back(std::move(key), std::move(value)); }

void JsonWriter::NewLine() {
    text += '\n';
    text.append(size_t(_depth) * 2, ' ');
}

void JsonWriter::Separate() {
    if (_afterKey) {
        _afterKey = false;
        return;
    }
    if (!_first) text += ',';
    if (_indented && _depth > 0) NewLine();
    _first = false;
}

void JsonWriter::Open(char bracket) {
    Separate();
    text += bracket;
    ++_depth;
    _first = true;
}

void JsonWriter::Close(char bracket) {
    --_depth;
    if (_indented && !_first) NewLine();
    text += bracket;
    _first = false;
}

void JsonWriter::Value(std::string_view value) {
    Separate();
    text += value;
}

void JsonWriter::Key(std::string_view key) {
    Separate();
    Quote(key);
    text += _indented ? ": " : ":";
    _afterKey = true;
}

void JsonWriter::Integer(int64_t value) { Value(fmt::format_int(value).c_str()); }

void JsonWriter::Unsigned(uint64_t value) { Value(fmt::format_int(value).c_str()); }

void JsonWriter::Float(float value) { Number(value); }

void JsonWriter::Real(double value) { Number(value); }

template <class T>
void JsonWriter::Number(T value) {
    if (!std::isfinite(value)) return Text(std::isnan(value) ? "NaN" : value > 0 ? "Infinity" : "-Infinity");
    char buffer[40];
    Value({buffer, size_t(std::to_chars(buffer, buffer + sizeof buffer, value).ptr - buffer)});
}

void JsonWriter::Text(std::string_view value) {
    Separate();
    Quote(value);
}

void JsonWriter::Quote(std::string_view value) {
    // Bytes that aren't valid text would make the whole file unreadable.
    std::string valid;
    if (std::any_of(value.begin(), value.end(), [](char c) { return uint8_t(c) >= 0x80; }))
        value = valid = ToUtf8(ToUtf32(value));
    text += '"';
    for (char c : value) {
        switch (c) {
        case '"': text += "\\\""; break;
        case '\\': text += "\\\\"; break;
        case '\n': text += "\\n"; break;
        case '\r': text += "\\r"; break;
        case '\t': text += "\\t"; break;
        default:
            if (uint8_t(c) < 0x20)
                text += fmt::format("\\u{:04x}", uint8_t(c));
            else
                text += c;
        }
    }
    text += '"';
}
