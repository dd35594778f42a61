/*
 * Converts between sRGB and linear light, and reads hexadecimal colours: red, green and blue
 * become linear, while opacity is only scaled to 0..1.
 */
#include "engine/data/Colors.h"

#include <charconv>

float ToLinear(float encoded) {
    return encoded <= 0.04045f ? encoded / 12.92f : Pow((encoded + 0.055f) / 1.055f, 2.4f);
}

float ToEncoded(float linear) {
    return linear <= 0.0031308f ? linear * 12.92f : 1.055f * Pow(linear, 1 / 2.4f) - 0.055f;
}

std::optional<Color> ParseColor(std::string_view text) {
    if (!text.starts_with('#') || (text.size() != 7 && text.size() != 9)) return std::nullopt;
    uint32_t code = 0;
    // Parsing stops at the first character that is no digit, so "#12345g" is only caught by
    // comparing `end`.
    auto [end, error] = std::from_chars(text.data() + 1, text.data() + text.size(), code, 16);
    if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
    // Adds full opacity: 0x8a7f70 becomes 0x8a7f70ff.
    if (text.size() == 7) code = code << 8 | 0xff;
    auto channel = [&](int shift) { return float(code >> shift & 0xff) / 255; };
    return Color(ToLinear(channel(24)), ToLinear(channel(16)), ToLinear(channel(8)), channel(0));
}
