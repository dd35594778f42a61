// How all these programs begin: they explain their usage, and report it if the game's content can't be found.
#pragma once

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <filesystem>
#include <fmt/core.h>
#include <initializer_list>
#include <string>
#include <string_view>
#include <variant>

// Ends the program if it can't work. `least` is the minimum number of arguments.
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

struct Option {
    std::string_view name;
    std::variant<int*, float*, double*, std::string*> value;
};

// Reads pairs of an option and its value, starting at the argument `first`. Ends the program at anything else.
inline void ReadOptions(int count, char** values, int first, std::initializer_list<Option> options) {
    auto refuse = [](const std::string& reason) {
        fmt::print(stderr, "{}; --help shows the options\n", reason);
        std::exit(2);
    };
    for (int i = first; i < count; i += 2) {
        std::string_view name = values[i], text = i + 1 < count ? values[i + 1] : "";
        auto option =
            std::find_if(options.begin(), options.end(), [&](auto& each) { return each.name == name; });
        if (option == options.end()) refuse(fmt::format("There is no option '{}'", name));
        if (text.empty()) refuse(fmt::format("{} needs a value", name));
        auto read = [&](auto* value) {
            if constexpr (std::is_same_v<decltype(value), std::string*>) {
                *value = text;
            } else {
                auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), *value);
                if (error != std::errc() || end != text.data() + text.size())
                    refuse(fmt::format("{} needs a number, not '{}'", name, text));
            }
        };
        std::visit(read, option->value);
    }
}
