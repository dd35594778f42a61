// A connection to another program on this machine, through a socket in the file system. Reads and writes
// wait; use it on a thread of its own.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

class LocalSocket {
public:
    static std::optional<LocalSocket> Connect(const std::string& path); // empty if nobody answers there
    LocalSocket(LocalSocket&& other) noexcept : _handle(std::exchange(other._handle, -1)) {}
    LocalSocket& operator=(LocalSocket&& other) noexcept {
        std::swap(_handle, other._handle);
        return *this;
    }
    ~LocalSocket();

    // Reads what has arrived, at least one byte; 0 if the other side has closed. Both throw if the connection
    // fails.
    size_t Read(std::span<char> to);
    void Write(std::string_view bytes);

private:
    explicit LocalSocket(int handle) : _handle(handle) {}
    int _handle;
};
