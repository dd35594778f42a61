// Players' names in state and messages. Whoever has none is "Worker 2" there, in each reader's language.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace WorkerName {
std::string Numbered(int64_t number); // can be an argument of a packed text, too
std::string Localize(std::string_view name);
}
