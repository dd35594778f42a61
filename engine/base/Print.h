// Writes to the console or a file. fmt::print would throw if our terminal has been closed, or the disk is full.
#pragma once

#include <cstdio>
#include <fmt/format.h>

template <class... Args>
void Print(std::FILE* to, fmt::format_string<Args...> text, Args&&... args) {
    std::fputs(fmt::format(text, std::forward<Args>(args)...).c_str(), to);
}
