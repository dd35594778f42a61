// How finely fog is drawn: set by the player's settings, or by the console's command "fog".
#pragma once

#include <string_view>

namespace FogSettings {
void Apply(int quality); // 0 off, 1 low to 3 high

// "" prints how it is drawn, and "PIXELSIZE SLICES [OCTAVES] [DISTANCE]" changes that. "reset" returns to the settings.
void Command(std::string_view argument);
}
