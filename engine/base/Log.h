// The log: one line per message, at three levels. Lines start with the class or system in brackets and put
// object names in single quotes: LogWarning("[Door] '{}' has no hinge", name).
//
// Any thread can log. Listeners get each line on the thread that logged it; any that need the main thread
// have to queue lines.
#pragma once

#include <fmt/core.h>
#include <functional>
#include <string>
#include <string_view>

enum class LogLevel { Info, Warning, Error };

// For an error that game code threw, `trace` says which code was running.
void LogLine(LogLevel level, std::string_view text, std::string_view trace = {});

template <class... Args>
void LogInfo(fmt::format_string<Args...> text, Args&&... args) {
    LogLine(LogLevel::Info, fmt::format(text, std::forward<Args>(args)...));
}
template <class... Args>
void LogWarning(fmt::format_string<Args...> text, Args&&... args) {
    LogLine(LogLevel::Warning, fmt::format(text, std::forward<Args>(args)...));
}
template <class... Args>
void LogError(fmt::format_string<Args...> text, Args&&... args) {
    LogLine(LogLevel::Error, fmt::format(text, std::forward<Args>(args)...));
}

// Gets the lines that the current thread logs, instead of the console and the log file, until it ends. Nested
// listeners hide the outer ones. A listener must not log.
class LogListener {
public:
    using Function = std::function<void(LogLevel, std::string_view)>;
    // `keeps`: it will log the lines again later, on a thread that waits for this one. Until then no watcher
    // gets them either.
    explicit LogListener(Function function, bool keeps = false);
    ~LogListener();
    LogListener(const LogListener&) = delete;

    static LogListener* Current();
    void Hear(LogLevel level, std::string_view text) { _function(level, text); }
    const bool keeps;

private:
    Function _function;
    LogListener* _outer;
};

// Gets all lines from all threads, in addition to the console and the log file, for as long as it lives. It
// is called on the thread that logs, and must not log itself.
class LogWatcher {
public:
    using Function = std::function<void(LogLevel, std::string_view text, std::string_view trace)>;
    explicit LogWatcher(Function function);
    ~LogWatcher();
    LogWatcher(const LogWatcher&) = delete;

    const Function function;
};

// From now on all lines go to this file, and only warnings and errors to the console too. The file's previous
// contents are kept under the name with "-prev" before its extension.
void SetLogFile(const std::string& path);
