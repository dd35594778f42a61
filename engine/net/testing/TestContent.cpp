/*
 * Writes the given JSON texts into a new temporary folder, which is deleted together with the
 * object that owns it.
 */
#include "engine/net/testing/TestContent.h"

#include <atomic>
#include <filesystem>
#include <fmt/format.h>
#include <fstream>
#include <unistd.h>

namespace fs = std::filesystem;

TestContent::TestContent(std::span<const File> files) {
    static std::atomic<int> count = 0;
    // The process id separates test programs that run at the same time, the atomic counter the
    // folders within one program.
    path = fs::temp_directory_path() / fmt::format("eggshift-test-{}-{}", getpid(), ++count);
    for (const auto& [name, json] : files) {
        fs::path file = path + "/" + name + ".json";
        fs::create_directories(file.parent_path());
        std::ofstream(file) << json;
    }
}

TestContent::~TestContent() {
    std::error_code ignored;
    // A moved-from object has an empty path, so only the new owner deletes the folder.
    if (!path.empty()) fs::remove_all(path, ignored);
}
