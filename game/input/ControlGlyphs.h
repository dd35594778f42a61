// Fills in the controls that texts name: "Press {key:Interact} to open it." The names are those of gameplay actions;
// ":outline" after them asks for the pictures with borders only.
#pragma once

#include <string>
#include <string_view>

class InputAction;

namespace ControlGlyphs {
std::string Substitute(const std::string& text, bool icons);
const InputAction* Find(std::string_view name);                         // none when there is no such action
std::string Prompt(std::string_view action, std::string_view labelKey); // "[E]  Pick up"
}
