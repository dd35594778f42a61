// The make of the connected gamepad, as Steam tells it, so that prompts show the buttons of the pad in hand.
#pragma once

#include <string_view>

namespace SteamPadType {
// "ps4", "ps5", "switch" or "steamdeck"; empty for others and where Steam does not run. Asks once a second.
std::string_view Family();
// The input layout whose labels its buttons have; empty: the device's own.
std::string_view NamingLayout();
}
