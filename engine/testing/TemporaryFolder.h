// A folder that is removed with the test.
#pragma once

#include <filesystem>
#include <fmt/format.h>
#include <string>
#include <unistd.h>

// Two of these alive at once in a process need different names: the folder is told apart by name
// and process number, and the first destructor removes it for both.
struct TemporaryFolder {
    std::string path;

    explicit TemporaryFolder(const char* name = "test")
        : path(std::filesystem::temp_directory_path() / fmt::format("eggshift-{}-{}", name, getpid())) {
        std::filesystem::create_directories(path);
    }
    TemporaryFolder(const TemporaryFolder&) = delete;
    ~TemporaryFolder() { std::filesystem::remove_all(path); }
    std::string operator/(const std::string& name) const { return path + "/" + name; }
};
