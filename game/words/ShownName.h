// Names that people gave themselves, or strangers their games: they may hold anything.
#pragma once

#include <string>
#include <string_view>

// One line of readable length that covers nothing else. Tags stay in it: whoever shows it reads none.
std::string ShownName(std::string_view name);
