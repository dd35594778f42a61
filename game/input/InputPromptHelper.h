// How texts refer to controls: with pictures of the keys or buttons that the player has bound, on the device in use.
//
//     InputPromptHelper::Prompt(actions.Interact, "Prompt_PickUp") // "[E] Pick up"
//
// Texts that show them must be updated on ActiveInput::Changed.
#pragma once

#include "engine/input/ActionSet.h"

#include <span>
#include <string>
#include <string_view>

namespace InputPromptHelper {
std::string GetBinding(const InputAction& action); // in words
std::string GetGlyph(const InputAction& action, bool outline = false);
std::string GetGlyph(const InputAction& action,
                     size_t binding); // whatever device is in use; never in brackets
// Two parts of a binding made of several keys, such as "up" and "down" of the movement.
std::string GetPartsGlyph(const InputAction& action, std::string_view part1, std::string_view part2,
                          bool outline = false);
std::string GetKeyGlyph(std::string_view keyControl, bool outline = false); // "escape"

std::string Prompt(const InputAction& action, std::string_view labelKey);
std::string Prompt(std::span<const std::string> glyphs, std::string_view labelKey);
}
