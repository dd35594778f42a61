// How finely fog is drawn: by the player's settings, or by the console's command "fog".
#pragma once

#include <string_view>

namespace FogSettings {
void Apply(int quality); // 0 off, 1 low to 3 high

// "" tells how it is drawn; "PIXELSIZE SLICES [OCTAVES] [DISTANCE]" changes that; after "reset" the settings
// count again.
void Command(std::string_view argument);
}
