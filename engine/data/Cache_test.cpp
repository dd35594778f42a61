/*
 * Points the cache to a folder of its own and counts how often a result is really made. The steps
 * build on each other: the file of the first one is damaged, then aged, and finally removed while
 * another is made.
 */
#include "engine/data/Cache.h"

#include "engine/data/Files.h"

#include <chrono>
#include <cstdlib>
#include <doctest/doctest.h>
#include <filesystem>
#include <fmt/format.h>
#include <unistd.h>

namespace fs = std::filesystem;

TEST_CASE("results are kept for later runs, unless they are damaged, and unneeded ones are removed") {
    std::string folder = fs::temp_directory_path() / fmt::format("eggshift-cache-{}", getpid());
    const char* caches = std::getenv("XDG_CACHE_HOME");
    // Copied, because setenv may invalidate the pointer from getenv.
    std::string before = caches ? caches : "";
    setenv("XDG_CACHE_HOME", folder.c_str(), 1);
    int made = 0;
    auto get = [&](std::string_view key) {
        return std::string(AsText(Cached("cake", Sha256(AsBytes(key)), [&] {
            ++made;
            auto bytes = AsBytes(key);
            return Bytes(bytes.begin(), bytes.end());
        })));
    };
    auto files = [&] {
        return std::vector<fs::path>(fs::directory_iterator(folder + "/eggshift"), fs::directory_iterator());
    };
    CHECK(get("apple") == "apple");
    CHECK(get("apple") == "apple");
    CHECK(made == 1);

    std::string file = files().at(0);
    // More than 32 bytes, so the check of the length passes and the digest has to reveal the
    // damage.
    WriteFile(file, AsBytes("half of an apple, and long enough for a digest"));
    CHECK(get("apple") == "apple");
    CHECK(made == 2);

    // Only making something new removes old files, hence the plum.
    fs::last_write_time(file, fs::file_time_type::clock::now() - std::chrono::hours(24 * 40));
    CHECK(get("plum") == "plum");
    CHECK(files().size() == 1);

    before.empty() ? unsetenv("XDG_CACHE_HOME") : setenv("XDG_CACHE_HOME", before.c_str(), 1);
    fs::remove_all(folder);
}
