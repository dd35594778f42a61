// Content files that exist for the duration of a test.
#pragma once

#include <span>
#include <string>
#include <utility>
#include <vector>

class TestContent {
public:
    // Paths without extension, with their JSON.
    using File = std::pair<std::string, std::string>;
    TestContent(std::initializer_list<File> files) : TestContent(std::span(files.begin(), files.size())) {}
    explicit TestContent(std::span<const File> files);
    TestContent(TestContent&& other) noexcept : path(std::exchange(other.path, "")) {}
    ~TestContent();

    std::string path;
};
