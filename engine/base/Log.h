// The log: one line a message, at three levels. Lines begin with the class or system in brackets and put
// object names in single quotes: LogWarning("[Door] '{}' has no hinge", name).
//
// Any thread may log. A listener hears each line on the thread that logged it; whoever needs notices on the
// main thread queues them.
#pragma once

#include <fmt/core.h>
#include <functional>
#include <string>
#include <string_view>

enum class LogLevel { Info, Warning, Error };

// `trace` tells, for an error that game code threw, which code was running.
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

// Hears the lines that the present thread logs, instead of the console and the log file, until it ends.
// Nested listeners hide the outer ones. A listener must not log.
class LogListener {
public:
    using Function = std::function<void(LogLevel, std::string_view)>;
    // `keeps`: it will log the lines again later, on a thread that waits for the present one. Until then no
    // watcher hears them either.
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

// Hears all lines of all threads, beside the console and the log file, for as long as it lives. It is called
// on the thread that logs and must not log itself.
class LogWatcher {
public:
    using Function = std::function<void(LogLevel, std::string_view text, std::string_view trace)>;
    explicit LogWatcher(Function function);
    ~LogWatcher();
    LogWatcher(const LogWatcher&) = delete;

    const Function function;
};

// From now on all lines go to this file, and only warnings and errors to the console too. What stood in the
// file is kept under the name with "-prev" before its extension.
void SetLogFile(const std::string& path);
