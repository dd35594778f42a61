// The name of a parameter or a state, as a number that is the same in every run and build.
#pragma once

#include "engine/base/Hash.h"

class AnimationName {
public:
    constexpr AnimationName(std::string_view name) : _number(Fnv1a32(name)) {}
    constexpr AnimationName(const char* name) : AnimationName(std::string_view(name)) {}
    AnimationName(const std::string& name) : AnimationName(std::string_view(name)) {}

    constexpr uint32_t Number() const { return _number; }
    constexpr bool operator==(const AnimationName&) const = default;

private:
    uint32_t _number;
};
