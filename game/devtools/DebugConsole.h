// The developer console.
#pragma once

namespace DebugConsole {
// Set when this peer unlocks its developer tools, until the program ends. A host so allows them to its crew.
bool& CheatsUnlocked();
}
