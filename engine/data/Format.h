// Numbers, dates and vectors as text, using patterns from the game's texts:
//
//     FormatText("{0:D2}:{1:D2}", {hours, minutes})      "07:30"
//     FormatText("{0,7:F2} m", {height}, culture)        "   1,50 m" in a language with commas
//     FormatValue(1234567, "N0")                         "1,234,567"
//
// Formats for numbers: N and F with the number of decimals (N also groups the digits), P for percentages, D,
// X and x for whole numbers with the minimum number of digits, G with the number of significant digits, R,
// and patterns made of 0 and # such as "0.##" and "000". Halves are rounded away from zero, based on the
// digits as people read them: 2.675 gives 2.68. Vectors format each number. Dates take patterns such as
// "yyyy-MM-dd HH:mm:ss".
//
// Without a format, floats have 7 significant digits if those read back equal, otherwise 9; doubles 15 or 17.
#pragma once

#include "engine/data/Culture.h"
#include "engine/math/Vector.h"

#include <concepts>
#include <cstdint>
#include <ctime>
#include <initializer_list>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <variant>

// A pattern that makes no sense, or refers to an argument that doesn't exist.
struct FormatError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Any value that can be part of a text.
class FormatArgument {
public:
    template <std::integral T>
    FormatArgument(T value)
        : _value(Whole{value < 0 ? 0 - uint64_t(value) : uint64_t(value), value < 0, sizeof(T)}) {}
    FormatArgument(bool value) : _value(std::string(value ? "True" : "False")) {}
    FormatArgument(char value) : _value(std::string(1, value)) {}
    FormatArgument(float value) : _value(value) {}
    FormatArgument(double value) : _value(value) {}
    FormatArgument(Vector2 value) : _value(value) {}
    FormatArgument(Vector3 value) : _value(value) {}
    FormatArgument(const std::tm& value) : _value(value) {}
    FormatArgument(std::string value) : _value(std::move(value)) {}
    FormatArgument(std::string_view value) : _value(std::string(value)) {}
    FormatArgument(const char* value) : _value(std::string(value)) {}

    // These throw FormatError.
    std::string Text(std::string_view format, const Culture& culture) const;

private:
    struct Whole {
        uint64_t size;
        bool negative;
        uint8_t bytes;
    };
    std::variant<Whole, float, double, Vector2, Vector3, std::tm, std::string> _value;
};

inline std::string FormatValue(const FormatArgument& value, std::string_view format = "",
                               const Culture& culture = Culture::Invariant()) {
    return value.Text(format, culture);
}

// Puts the arguments into "{index}", "{index,width}" and "{index:format}"; a negative width pads at the end.
// "{{" and "}}" are single braces. Throws FormatError.
std::string FormatText(std::string_view pattern, std::span<const FormatArgument> arguments,
                       const Culture& culture = Culture::Invariant());
inline std::string FormatText(std::string_view pattern, std::initializer_list<FormatArgument> arguments,
                              const Culture& culture = Culture::Invariant()) {
    return FormatText(pattern, std::span(arguments.begin(), arguments.size()), culture);
}

// The number that a text consists of in invariant form, if it is one. White space around it and a sign are
// allowed.
template <class Number>
std::optional<Number> Parse(std::string_view text); // int32_t, uint32_t, int64_t, uint64_t, float, double

std::tm LocalTime();
std::tm UtcTime();
