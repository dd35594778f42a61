// How a language writes its numbers.
#pragma once

#include <string_view>

struct Culture {
    std::string_view name;    // such as "de-DE"; empty for the invariant form
    std::string_view decimal; // between the whole part and the fraction
    std::string_view group;   // between groups of three digits

    static const Culture& Invariant();
    static const Culture* Find(std::string_view name); // null for a language that the game doesn't have

    std::string_view Language() const { return name.substr(0, 2); }
};
