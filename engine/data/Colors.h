// Colours as people write them: "#8a7f70", or with opacity "#8a7f7080", as in painting programs.
#pragma once

#include "engine/math/Vector.h"

#include <optional>
#include <string_view>

// Between linear light, which can be added up, and the numbers in pictures (sRGB), 0..1.
float ToLinear(float encoded);
float ToEncoded(float linear);

std::optional<Color> ParseColor(std::string_view text);
