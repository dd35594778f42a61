// Every number is first turned into its decimal digits and the position of the point. Rounding and all
// layouts work on those, so that whole numbers, floats and doubles share them.
#include "engine/data/Format.h"

#include "engine/data/Unicode.h"

#include <charconv>
#include <cmath>
#include <fmt/format.h>

namespace {

[[noreturn]] void Fail(std::string_view what, std::string_view pattern) {
    throw FormatError(fmt::format("{} in '{}'", what, pattern));
}

// 0.digits * 10^point. No digits mean 0.
struct Decimal {
    std::string digits;
    int point = 0;
    bool negative = false;

    char Digit(int i) const { return i >= 0 && i < int(digits.size()) ? digits[size_t(i)] : '0'; }

    // Keeps `decimals` digits after the point, rounding halves away from zero.
    void RoundTo(int decimals) {
        int kept = point + decimals;
        if (kept >= int(digits.size())) return;
        bool up = kept >= 0 && Digit(kept) >= '5';
        digits.resize(size_t(std::max(kept, 0)));
        while (up && !digits.empty() && digits.back() == '9') digits.pop_back();
        if (up && digits.empty())
            digits = "1", ++point;
        else if (up)
            ++digits.back();
        Trim();
    }

    void Trim() {
        while (!digits.empty() && digits.back() == '0') digits.pop_back();
        if (digits.empty()) point = 0, negative = false;
    }
};

Decimal FromWhole(uint64_t size, bool negative) {
    Decimal decimal{std::to_string(size), 0, negative};
    decimal.point = int(decimal.digits.size());
    decimal.Trim();
    return decimal;
}

// For a finite number: as many digits as requested, or the fewest that read back equal.
template <class Float>
Decimal FromFloat(Float value, int digits = 0) {
    char buffer[128]; // fewer than 100 digits are ever requested
    auto style = std::chars_format::scientific;
    auto end = digits > 0 ? std::to_chars(buffer, buffer + 127, std::fabs(value), style, digits - 1)
                          : std::to_chars(buffer, buffer + 127, std::fabs(value), style);
    *end.ptr = 0;
    std::string_view text(buffer); // d.ddde+xx
    size_t exponent = text.find('e');
    Decimal decimal{std::string(text.substr(0, 1)), std::atoi(buffer + exponent + 1) + 1, value < 0};
    if (exponent > 1) decimal.digits += text.substr(2, exponent - 2);
    decimal.Trim();
    return decimal;
}

struct Layout {
    int whole = 1;                          // minimum number of digits before the point
    int decimals = 0, optionalDecimals = 0; // after it: always, and if they aren't 0
    bool grouped = false;
};

std::string Lay(Decimal number, Layout layout, const Culture& culture) {
    number.RoundTo(layout.decimals + layout.optionalDecimals);
    std::string text = number.negative ? "-" : "";
    for (int place = std::max(number.point, layout.whole); place > 0; --place) {
        text += number.Digit(number.point - place);
        if (layout.grouped && place > 1 && place % 3 == 1) text += culture.group;
    }
    int decimals = std::max(layout.decimals, int(number.digits.size()) - number.point);
    if (decimals > 0) text += culture.decimal;
    for (int i = 0; i < decimals; ++i) text += number.Digit(number.point + i);
    return text;
}

// With that many significant digits; with an exponent if the number is very small or has more digits.
std::string LayGeneral(const Decimal& number, int digits, bool tiny, const Culture& culture) {
    if (!tiny && number.point <= digits) return Lay(number, {.optionalDecimals = 400}, culture);
    Decimal mantissa = number;
    mantissa.point = 1;
    int exponent = number.point - 1;
    return fmt::format("{}E{}{:02}", Lay(mantissa, {.optionalDecimals = 400}, culture),
                       exponent < 0 ? '-' : '+', std::abs(exponent));
}

template <class Float>
std::string General(Float value, int digits, const Culture& culture) {
    bool tiny = value != 0 && std::fabs(double(value)) < 1e-5;
    return LayGeneral(FromFloat(value, digits), digits, tiny, culture);
}

// The text that reads back equal.
template <class Float>
std::string Exact(Float value, const Culture& culture) {
    constexpr int Short = std::numeric_limits<Float>::digits10 + (sizeof(Float) == 4 ? 1 : 0);
    std::string text = General(value, Short, Culture::Invariant());
    bool equal = Parse<Float>(text) == value;
    return General(value, equal ? Short : std::numeric_limits<Float>::max_digits10, culture);
}

// A format is a letter with an optional count, or a pattern made of 0 and #.
struct NumberFormat {
    char letter = 0;
    int count = -1;
    Layout picture;

    explicit NumberFormat(std::string_view text) {
        if (text.empty()) return;
        if (std::string_view("NFPDXxGR").find(text[0]) != text.npos) {
            letter = text[0];
            auto digits = text.substr(1);
            if (digits.empty()) return;
            auto parsed = std::from_chars(digits.data(), digits.data() + digits.size(), count);
            if (parsed.ptr != digits.data() + digits.size() || count < 0 || count > 99)
                Fail("unknown format", text);
            return;
        }
        letter = '0';
        picture.whole = 0;
        bool behind = false;
        for (char c : text) {
            if (c == '.' && !behind)
                behind = true;
            else if (c == '0' && behind)
                picture.decimals += picture.optionalDecimals + 1, picture.optionalDecimals = 0;
            else if (c == '0')
                ++picture.whole;
            else if (c == '#' && behind)
                ++picture.optionalDecimals;
            else if (c != '#')
                Fail("unknown format", text);
        }
    }

    // Applies the layouts that all numbers share; returns false for others.
    bool Apply(Decimal number, const Culture& culture, std::string& text) const {
        int decimals = count < 0 ? 2 : count;
        switch (letter) {
        case 'N': text = Lay(number, {.decimals = decimals, .grouped = true}, culture); return true;
        case 'F': text = Lay(number, {.decimals = decimals}, culture); return true;
        case 'P':
            if (!number.digits.empty()) number.point += 2;
            text = Lay(number, {.decimals = decimals, .grouped = true}, culture) + " %";
            return true;
        case '0': text = Lay(number, picture, culture); return true;
        default: return false;
        }
    }
};

template <class Float>
std::string FloatText(Float value, std::string_view format, const Culture& culture) {
    NumberFormat number(format);
    if (std::isnan(value)) return "NaN";
    if (std::isinf(value)) return value > 0 ? "Infinity" : "-Infinity";
    std::string text;
    if (number.Apply(FromFloat(value), culture, text)) return text;
    if (number.letter == 'G' && number.count > 0) return General(value, number.count, culture);
    if (number.letter && number.letter != 'G' && number.letter != 'R')
        Fail("not a format for fractions", format);
    return Exact(value, culture);
}

std::string DateText(const std::tm& date, std::string_view picture) {
    std::string text;
    if (picture.empty()) picture = "yyyy-MM-dd HH:mm:ss";
    while (!picture.empty()) {
        char c = picture[0];
        size_t count = std::min(picture.find_first_not_of(c), picture.size());
        std::string_view part = picture.substr(0, count);
        picture.remove_prefix(count);
        if (part == "yyyy")
            text += fmt::format("{:04}", date.tm_year + 1900);
        else if (part == "MM")
            text += fmt::format("{:02}", date.tm_mon + 1);
        else if (part == "dd")
            text += fmt::format("{:02}", date.tm_mday);
        else if (part == "HH")
            text += fmt::format("{:02}", date.tm_hour);
        else if (part == "mm")
            text += fmt::format("{:02}", date.tm_min);
        else if (part == "ss")
            text += fmt::format("{:02}", date.tm_sec);
        else if (std::isalpha(uint8_t(c)))
            Fail("unknown part of a date", part);
        else
            text += part;
    }
    return text;
}

std::string VectorText(std::initializer_list<float> numbers, std::string_view format) {
    std::string text = "(";
    for (float number : numbers) {
        if (text.size() > 1) text += ", ";
        text += FloatText(number, format.empty() ? "F2" : format, Culture::Invariant());
    }
    return text + ")";
}
}

std::string FormatArgument::Text(std::string_view format, const Culture& culture) const {
    if (auto* text = std::get_if<std::string>(&_value)) return *text;
    if (auto* number = std::get_if<float>(&_value)) return FloatText(*number, format, culture);
    if (auto* number = std::get_if<double>(&_value)) return FloatText(*number, format, culture);
    if (auto* date = std::get_if<std::tm>(&_value)) return DateText(*date, format);
    if (auto* v = std::get_if<Vector2>(&_value)) return VectorText({v->x, v->y}, format);
    if (auto* v = std::get_if<Vector3>(&_value)) return VectorText({v->x, v->y, v->z}, format);

    auto [size, negative, bytes] = std::get<Whole>(_value);
    NumberFormat number(format);
    std::string text;
    if (number.Apply(FromWhole(size, negative), culture, text)) return text;
    int digits = std::max(number.count, 1);
    if (number.letter == 'X' || number.letter == 'x') {
        uint64_t bits = (negative ? 0 - size : size) & UINT64_MAX >> (64 - 8 * bytes);
        return number.letter == 'X' ? fmt::format("{:0{}X}", bits, digits)
                                    : fmt::format("{:0{}x}", bits, digits);
    }
    if (number.letter == 'G') digits = 1;
    return fmt::format("{}{:0{}}", negative ? "-" : "", size, digits);
}

std::string FormatText(std::string_view pattern, std::span<const FormatArgument> arguments,
                       const Culture& culture) {
    constexpr size_t Longest = 1 << 16; // others' patterns can refer to a long argument thousands of times
    std::string result;
    for (size_t at = 0; at < pattern.size(); ++at) {
        char c = pattern[at];
        if (c != '{' && c != '}') {
            result += c;
            continue;
        }
        if (at + 1 < pattern.size() && pattern[at + 1] == c) { // a doubled brace
            result += c;
            ++at;
            continue;
        }
        size_t end = pattern.find('}', at);
        if (c == '}' || end == pattern.npos) Fail("single brace", pattern);

        // index, width, format
        std::string_view item = pattern.substr(at + 1, end - at - 1), format;
        if (size_t colon = item.find(':'); colon != item.npos) {
            format = item.substr(colon + 1);
            item = item.substr(0, colon);
        }
        int32_t width = 0;
        if (size_t comma = item.find(','); comma != item.npos) {
            auto parsed = Parse<int32_t>(item.substr(comma + 1));
            if (!parsed || std::abs(*parsed) > 1000) Fail("bad width", pattern);
            width = *parsed;
            item = item.substr(0, comma);
        }
        auto index = Parse<uint32_t>(item);
        if (!index) Fail("bad index", pattern);
        if (*index >= arguments.size()) Fail(fmt::format("no argument {}", *index), pattern);

        std::string text = arguments[*index].Text(format, culture);
        size_t length = Utf16Length(text), wanted = size_t(std::abs(width));
        std::string padding(wanted > length ? wanted - length : 0, ' ');
        result += width > 0 ? padding + text : text + padding;
        if (result.size() > Longest) Fail("too long a text", pattern);
        at = end;
    }
    return result;
}

template <class Number>
std::optional<Number> Parse(std::string_view text) {
    constexpr std::string_view White = " \t\r\n";
    size_t first = text.find_first_not_of(White);
    if (first == text.npos) return {};
    text = text.substr(first, text.find_last_not_of(White) - first + 1);
    if (text.size() > 1 && text[0] == '+' && text[1] != '-') text.remove_prefix(1);
    Number number{};
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size()) return {};
    if constexpr (std::is_floating_point_v<Number>) {
        if (!std::isfinite(number)) return {};
    }
    return number;
}
template std::optional<int32_t> Parse(std::string_view);
template std::optional<uint32_t> Parse(std::string_view);
template std::optional<int64_t> Parse(std::string_view);
template std::optional<uint64_t> Parse(std::string_view);
template std::optional<float> Parse(std::string_view);
template std::optional<double> Parse(std::string_view);

std::tm LocalTime() {
    std::time_t now = std::time(nullptr);
    std::tm date;
    localtime_r(&now, &date);
    return date;
}

std::tm UtcTime() {
    std::time_t now = std::time(nullptr);
    std::tm date;
    gmtime_r(&now, &date);
    return date;
}
