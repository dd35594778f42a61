// The developer console.
#pragma once

#include <string_view>

namespace DebugConsole {
void Print(std::string_view text); // to the console, and to the log

// Set when this peer unlocks its developer tools, until the program ends. A host so allows them to its crew.
bool& CheatsUnlocked();
}
