// The crew's robots and the pads that sell them.
#pragma once

#include <optional>
#include <string>

class GarageTerminal;

namespace BotFleetManager {
inline std::optional<std::string> TryGetBotType(const GarageTerminal&) { return {}; } // there are no robots yet
}
