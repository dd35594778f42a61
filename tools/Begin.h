// How all programs here begin: they tell how they are used, and what is wrong where the game's content isn't found.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fmt/core.h>
#include <string_view>

// Ends the program unless it can work. `least` is how many arguments it needs.
inline void Begin(int count, char** values, const char* usage, int least = 0) {
    bool asks = std::any_of(values + 1, values + count,
                            [](std::string_view each) { return each == "--help" || each == "-h"; });
    if (asks || count <= least) {
        fmt::print(asks ? stdout : stderr, "{}", usage);
        std::exit(asks ? 0 : 2);
    }
    if (std::filesystem::is_directory("content")) return;
    fmt::print(stderr, "The folder 'content' isn't here. Start this program from the project's folder.\n");
    std::exit(1);
}
