#include "engine/base/Log.h"

#include "engine/base/LogFile.h"
#include "engine/base/Print.h"

#include <atomic>
#include <cstdio>
#include <filesystem>
#include <mutex>
#include <unistd.h>
#include <vector>

namespace {
std::mutex s_mutex;
std::FILE* s_file = nullptr;
size_t s_written = 0;               // bytes of it
size_t s_told = 0;                  // bytes written to the console
std::atomic<int> s_descriptor = -1; // of s_file
thread_local LogListener* s_listener = nullptr;

std::mutex s_watcherMutex;
std::vector<LogWatcher*> s_watchers;

const char* Prefix(LogLevel level) {
    return level == LogLevel::Error ? "error: " : level == LogLevel::Warning ? "warning: " : "";
}

// It contains other players' names and messages, so nothing that a terminal would obey may be left in it.
std::string Printable(std::string_view text) {
    std::string printable(text);
    for (size_t i = 0; i < printable.size(); ++i) {
        auto byte = uint8_t(printable[i]), next = uint8_t(i + 1 < printable.size() ? printable[i + 1] : 0);
        bool isControl = (byte < ' ' && byte != '\n' && byte != '\t') || byte == 0x7F;
        bool isLongControl = byte == 0xC2 && next >= 0x80 && next < 0xA0; // U+0080 to U+009F
        if (isControl || isLongControl) printable[i] = '?';
        if (isLongControl) printable[++i] = '?';
    }
    return printable;
}
}

void LogLine(LogLevel level, std::string_view text, std::string_view trace) {
    if (!s_listener || !s_listener->keeps) {
        std::lock_guard lock(s_watcherMutex);
        for (LogWatcher* watcher : s_watchers) watcher->function(level, text, trace);
    }
    if (s_listener) {
        s_listener->Hear(level, text);
        return;
    }
    std::string line = Printable(text);
    std::lock_guard lock(s_mutex);
    // A player who makes this program log endlessly must not fill the disk, or no world could be saved any
    // more. Desktops also write down what programs print to the console.
    constexpr size_t Largest = 32 << 20;
    if (!s_file || (level != LogLevel::Info && s_told < Largest)) {
        Print(stderr, "{}{}\n", Prefix(level), line);
        s_told += line.size();
    }
    if (s_file) {
        if (s_written > Largest && ftruncate(fileno(s_file), 0) == 0) {
            std::rewind(s_file);
            s_written = 0;
        }
        s_written += line.size();
        Print(s_file, "{}{}\n", Prefix(level), line);
        std::fflush(s_file);
    }
}

LogListener::LogListener(Function function, bool keeps)
    : keeps(keeps), _function(std::move(function)), _outer(s_listener) {
    s_listener = this;
}

LogListener::~LogListener() { s_listener = _outer; }

LogListener* LogListener::Current() { return s_listener; }

LogWatcher::LogWatcher(Function function) : function(std::move(function)) {
    std::lock_guard lock(s_watcherMutex);
    s_watchers.push_back(this);
}

LogWatcher::~LogWatcher() {
    std::lock_guard lock(s_watcherMutex);
    std::erase(s_watchers, this);
}

void SetLogFile(const std::string& path) {
    namespace fs = std::filesystem;
    std::lock_guard lock(s_mutex);
    if (s_file) std::fclose(s_file);
    std::error_code ignored; // opening the file will show it
    fs::create_directories(fs::path(path).parent_path(), ignored);
    fs::path previous = path;
    previous.replace_filename(previous.stem().string() + "-prev" + previous.extension().string());
    fs::rename(path, previous, ignored);
    s_file = std::fopen(path.c_str(), "w");
    s_written = 0;
    s_descriptor = s_file ? fileno(s_file) : -1;
    if (!s_file)
        Print(stderr, "warning: cannot write the log file '{}'; logging to the console only\n", path);
}

int LogFileDescriptor() { return s_descriptor; }
