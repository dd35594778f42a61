/*
 * Keeps each result in a file named after its kind and the hexadecimal key, with a digest in
 * front. Cached returns the content if the digest still matches; otherwise it makes the result,
 * writes it and clears out old files. Errors with files are swallowed on this path, so a broken
 * cache costs time but no results.
 */
#include "engine/data/Cache.h"

#include "engine/data/Files.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fmt/ranges.h>
#include <optional>

namespace fs = std::filesystem;

namespace {

// A variable that is set but empty counts as missing. If both are, the result is empty and Cached
// calls `make` every time.
std::string Folder() {
    const char *caches = std::getenv("XDG_CACHE_HOME"), *home = std::getenv("HOME");
    if (caches && *caches) return std::string(caches) + "/eggshift";
    return home && *home ? std::string(home) + "/.cache/eggshift" : "";
}

// A file starts with the digest of the rest. Empty if it is damaged or doesn't exist.
std::optional<Bytes> Read(const std::string& path) {
    try {
        Bytes file = ReadFile(path);
        Digest digest;
        // In a shorter file, `start` would lie beyond the end.
        if (file.size() < digest.size()) return std::nullopt;
        auto start = file.begin() + ptrdiff_t(digest.size());
        std::copy(file.begin(), start, digest.begin());
        file.erase(file.begin(), start);
        return Sha256(file) == digest ? std::optional(std::move(file)) : std::nullopt;
    } catch (const FileError&) {
        return std::nullopt;
    }
}

// Other programs may be writing the same file.
void Write(const std::string& path, const Bytes& bytes) {
    Digest digest = Sha256(bytes);
    Bytes file(digest.begin(), digest.end());
    file.insert(file.end(), bytes.begin(), bytes.end());
    // Each writer fills a file under its own random name and then moves it, so two programs never
    // write into the same one.
    std::string own = path + "." + RandomId();
    try {
        WriteFile(own, file);
        MoveFile(own, path);
    } catch (const FileError&) { // it will be made again
        std::error_code ignored;
        fs::remove(own, ignored);
    }
}

void DeleteOld(const std::string& folder) {
    std::error_code ignored;
    auto monthAgo = fs::file_time_type::clock::now() - std::chrono::hours(24 * 30);
    for (const auto& file : fs::directory_iterator(folder, ignored))
        if (file.last_write_time(ignored) < monthAgo) fs::remove(file, ignored);
}
}

Bytes Cached(const std::string& kind, const Digest& key, const std::function<Bytes()>& make) {
    std::string folder = Folder();
    if (folder.empty()) return make();
    std::string path = fmt::format("{}/{}-{:02x}", folder, kind, fmt::join(key, ""));
    if (auto kept = Read(path)) {
        std::error_code ignored;
        // DeleteOld goes by the time of writing, so a result that is still in use has to be marked
        // as new.
        fs::last_write_time(path, fs::file_time_type::clock::now(), ignored);
        return std::move(*kept);
    }
    Bytes made = make();
    Write(path, made);
    DeleteOld(folder);
    return made;
}
