// Plain replacement in patterns, for texts whose other braces stay as they are.
#pragma once

#include <string>
#include <string_view>

inline std::string ReplaceAll(std::string text, std::string_view from, std::string_view to) {
    for (size_t at = 0; (at = text.find(from, at)) != text.npos; at += to.size())
        text.replace(at, from.size(), to);
    return text;
}
