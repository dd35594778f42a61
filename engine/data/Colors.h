// Colours as people write them: "#8a7f70", with opacity "#8a7f7080", as painting programs show them.
#pragma once

#include "engine/math/Vector.h"

#include <optional>
#include <string_view>

// Between light as it adds up (linear) and the numbers of pictures (sRGB), 0..1.
float ToLinear(float encoded);
float ToEncoded(float linear);

std::optional<Color> ParseColor(std::string_view text);
