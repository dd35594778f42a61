// Amounts and lists in the player's language.
#pragma once

#include <span>
#include <string>
#include <string_view>

namespace LocalizedFormat {
std::string Percent(float value, std::string_view format = "0"); // 0 to 100
std::string Meters(float value, std::string_view format = "0");
std::string Degrees(float value, std::string_view format = "0");
std::string Seconds(float value, std::string_view format = "0");
std::string List(std::span<const std::string> items);
}
