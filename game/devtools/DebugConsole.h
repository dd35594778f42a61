// The developer console.
#pragma once

#include <functional>
#include <string_view>

namespace DebugConsole {
void Print(std::string_view text); // to the console, and to the log

// Commands are known by lower-case names; the last one of a name counts. `argument` is what follows it.
using Command = std::function<void(std::string_view argument)>;
void RegisterCommand(std::string_view name, Command command);
void RunCommand(std::string_view line);

// Set when this peer unlocks its developer tools, until the program ends. A host so allows them to its crew.
bool& CheatsUnlocked();
}
