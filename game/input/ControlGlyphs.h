// Fills in the controls that texts refer to: "Press {key:Interact} to open it." The names are those of gameplay
// actions; adding ":outline" selects the pictures with only borders.
#pragma once

#include <string>
#include <string_view>

class InputAction;

namespace ControlGlyphs {
std::string Substitute(const std::string& text, bool icons);
const InputAction* Find(std::string_view name);                         // null if there is no such action
std::string Prompt(std::string_view action, std::string_view labelKey); // "[E]  Pick up"
}
