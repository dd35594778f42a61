// Names that people gave themselves, or strangers gave their games. They can contain anything.
#pragma once

#include <string>
#include <string_view>

// One line of readable length that covers nothing else. Tags stay in the name, so whoever shows it must not interpret
// them.
std::string ShownName(std::string_view name);
