// Plain texts in columns of equally wide letters. Widths are counted in letters; wide ones, such as Chinese
// characters, count twice.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace TerminalText {

int Width(std::string_view text);
std::string Fit(std::string_view text, int width); // cut off, or filled up with spaces
std::string Columns(std::initializer_list<std::pair<std::string_view, int>> cells);
std::vector<std::string> Wrap(std::string_view text, int width); // a long word keeps a line to itself
std::string Clock(int seconds);                                  // 01:02:05
}
