// The make of the connected gamepad, as reported by Steam, so that prompts show the right buttons.
#pragma once

#include <string_view>

namespace SteamPadType {
// "ps4", "ps5", "switch" or "steamdeck"; empty for others and without Steam. Asks Steam once a second.
std::string_view Family();
// The input layout that its button labels come from; empty: the device's own.
std::string_view NamingLayout();
}
