// Commands for developers, who type them into the console (game/menus/ConsoleWindow.h). Any code may add some:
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

// Commands are known by lower-case names; the last one of a name counts. `argument` is what follows it.
using Command = std::function<void(std::string_view argument)>;
void RegisterCommand(std::string_view name, Command command);
void RunCommand(std::string_view line);       // locked or not
std::string Complete(std::string_view begun); // the first command that begins so, or nothing

// Set when this peer unlocks its developer tools, until the program ends. A host so allows them to its crew.
bool& CheatsUnlocked();
}
