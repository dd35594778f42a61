// The player's own bindings. They are stored in the settings, and apply to every copy of the game's input actions.
#pragma once

#include <string>

class ActionSet;

namespace InputRebinding {
void Register(ActionSet& actions); // gets the bindings now, and whenever they change
void Unregister(ActionSet& actions);
void Apply(const std::string& overrides); // in the format that an ActionSet saves
}
