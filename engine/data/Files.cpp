#include "engine/data/Files.h"

#include "engine/base/Log.h"

#include <cerrno>
#include <chrono>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <fmt/format.h>
#include <future>
#include <map>
#include <mutex>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>
#include <utility>

namespace {

namespace fs = std::filesystem;

// The last work on each path. At the end of the program, all of it is waited for.
struct Background {
    std::mutex mutex;
    std::map<std::string, std::shared_future<void>> last;

    ~Background() {
        std::unique_lock lock(mutex);
        auto rest = std::move(last);
        last.clear();
        lock.unlock();
        for (auto& [path, work] : rest) work.wait();
    }
} background;
thread_local std::string ownPath; // the one that this background thread is working on

std::string Absolute(const std::string& path) { return fs::absolute(path).lexically_normal(); }

[[noreturn]] void Fail(const char* what, const std::string& path) {
    throw FileError(fmt::format("cannot {} '{}': {}", what, path, std::strerror(errno)));
}

// An open file that closes by itself.
struct Handle {
    int number;
    ~Handle() { Close(); }
    int Close() { return number < 0 ? 0 : close(std::exchange(number, -1)); }
};

void FlushFolder(const std::string& path) {
    Handle folder{open(fs::path(path).parent_path().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)};
    if (folder.number >= 0) fsync(folder.number); // some file systems can't
}
}

bool FileExists(const std::string& path) {
    WaitForFile(path);
    std::error_code ignored;
    fs::file_type type = fs::status(path, ignored).type();
    return type == fs::file_type::regular || type == fs::file_type::none; // none: it is unknown
}

Bytes ReadFile(const std::string& path) {
    constexpr off_t Largest = 256 << 20; // ours are far smaller, so this is something else
    WaitForFile(path);
    Handle file{open(path.c_str(), O_RDONLY | O_CLOEXEC)};
    struct stat facts;
    if (file.number < 0 || fstat(file.number, &facts) != 0) Fail("open", path);
    if (facts.st_size > Largest) throw FileError(fmt::format("'{}' is too large", path));
    Bytes bytes(size_t(facts.st_size) + 1); // one more, to reach the end
    size_t size = 0;
    while (true) {
        ssize_t count = read(file.number, bytes.data() + size, bytes.size() - size);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) Fail("read", path);
        if (count == 0) break;
        size += size_t(count);
        if (size == bytes.size()) bytes.resize(size * 2);
    }
    bytes.resize(size);
    return bytes;
}

std::string ReadTextFile(const std::string& path) { return std::string(AsText(ReadFile(path))); }

void ReplaceFile(const std::string& path, std::span<const uint8_t> bytes, Readers readers) {
    WaitForFile(path);
    try {
        WriteFile(path + ".tmp", bytes, readers);
        MoveFile(path + ".tmp", path);
    } catch (const FileError&) {
        unlink((path + ".tmp").c_str()); // if it filled the disk, no other files could be written
        throw;
    }
}

void WriteFile(const std::string& path, std::span<const uint8_t> bytes, Readers readers) {
    WaitForFile(path);
    std::error_code ignored; // opening the file will show it
    fs::create_directories(fs::path(Absolute(path)).parent_path(), ignored);
    const mode_t rights = readers == Readers::Owner ? 0600 : 0644;
    Handle file{open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, rights)};
    if (file.number < 0) Fail("create", path);
    if (readers == Readers::Owner) fchmod(file.number, rights); // an old file's; some systems can't
    while (!bytes.empty()) {
        ssize_t count = write(file.number, bytes.data(), bytes.size());
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) Fail("write", path);
        bytes = bytes.subspan(size_t(count));
    }
    if (fsync(file.number) != 0 || file.Close() != 0) Fail("write", path);
}

void MoveFile(const std::string& from, const std::string& to) {
    WaitForFile(from);
    WaitForFile(to);
    for (int attempt = 1; rename(from.c_str(), to.c_str()) != 0; ++attempt) {
        if (attempt == 3) Fail("write", to);
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    FlushFolder(Absolute(to));
}

bool DeleteFile(const std::string& path) {
    WaitForFile(path);
    std::error_code error;
    bool existed = fs::remove(path, error);
    if (error) throw FileError(fmt::format("cannot delete '{}': {}", path, error.message()));
    return existed;
}

void WorkOnFile(const std::string& path, std::function<void()> function) {
    std::string key = Absolute(path);
    std::lock_guard lock(background.mutex);
    std::shared_future<void>& last = background.last[key];
    last = std::async(std::launch::async, [key, before = last, function = std::move(function)]() mutable {
        if (before.valid()) before.wait();
        before = {}; // frees its thread
        ownPath = key;
        try {
            function();
        } catch (const std::exception& error) {
            LogError("[Files] work on '{}' failed: {}", key, error.what());
        }
    });
}

void WaitForFile(const std::string& path) {
    std::string key = Absolute(path);
    if (key == ownPath) return;
    std::shared_future<void> last;
    {
        std::lock_guard lock(background.mutex);
        auto found = background.last.find(key);
        if (found == background.last.end()) return;
        last = found->second;
    }
    last.wait();
    std::lock_guard lock(background.mutex);
    auto found = background.last.find(key);
    // Nothing has been added since: forget it.
    if (found != background.last.end() &&
        found->second.wait_for(std::chrono::seconds(0)) == std::future_status::ready) {
        background.last.erase(found);
    }
}
