// Commands for developers, typed into the console (game/menus/ConsoleWindow.h). Any code can add some:
//
//     DebugConsole::RegisterCommand("mute_pa", [](std::string_view argument) { … });
#pragma once

#include "engine/objects/Event.h"

#include <functional>
#include <string>
#include <string_view>

namespace DebugConsole {
void Print(std::string_view text); // to the console, if there is one, and to the log
Event<std::string_view>& Printed();

// Command names are lower case; the last command registered under a name counts. `argument` is whatever follows the
// name.
using Command = std::function<void(std::string_view argument)>;
void RegisterCommand(std::string_view name, Command command);
void RunCommand(std::string_view line);       // locked or not
std::string Complete(std::string_view begun); // the first command that begins like this, or nothing

// Set when this peer unlocks its developer tools, until the program ends. On a host, it allows them to the crew.
bool& CheatsUnlocked();
}
