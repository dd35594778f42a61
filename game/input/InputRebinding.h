// The player's own bindings. They stand in the settings, and all copies of the game's input actions have them.
#pragma once

#include <string>

class ActionSet;

namespace InputRebinding {
void Register(ActionSet& actions); // which takes over the bindings, now and whenever they change
void Unregister(ActionSet& actions);
void Apply(const std::string& overrides); // as an ActionSet saves them
}
