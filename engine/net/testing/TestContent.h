// Content files that exist for the length of a test.
#pragma once

#include <string>
#include <utility>
#include <vector>

class TestContent {
public:
    // Paths without extension, with their JSON.
    TestContent(std::initializer_list<std::pair<std::string, std::string>> files);
    TestContent(TestContent&& other) noexcept : path(std::exchange(other.path, "")) {}
    ~TestContent();

    std::string path;
};
