// Plain text in columns of equally wide letters. Widths are counted in letters; wide ones, such as Chinese characters,
// count twice.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace TerminalText {

int Width(std::string_view text);
std::string Fit(std::string_view text, int width); // cut off, or padded with spaces
std::string Columns(std::initializer_list<std::pair<std::string_view, int>> cells);
std::vector<std::string> Wrap(std::string_view text, int width); // long words get a line to themselves
std::string Clock(int seconds);                                  // 01:02:05
}
