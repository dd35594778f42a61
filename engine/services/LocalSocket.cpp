#include "engine/services/LocalSocket.h"

#include <cerrno>
#include <sys/socket.h>
#include <sys/un.h>
#include <system_error>
#include <unistd.h>

std::optional<LocalSocket> LocalSocket::Connect(const std::string& path) {
    sockaddr_un address{.sun_family = AF_UNIX};
    if (path.size() >= sizeof address.sun_path) return {};
    path.copy(address.sun_path, path.size());
    LocalSocket socket(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
    if (socket._handle < 0 ||
        connect(socket._handle, reinterpret_cast<sockaddr*>(&address), sizeof address) != 0)
        return {};
    return socket;
}

LocalSocket::~LocalSocket() {
    if (_handle >= 0) close(_handle);
}

static size_t Check(ssize_t count, const char* what) {
    if (count < 0) throw std::system_error(errno, std::generic_category(), what);
    return size_t(count);
}

size_t LocalSocket::Read(std::span<char> to) {
    ssize_t count;
    do count = recv(_handle, to.data(), to.size(), 0);
    while (count < 0 && errno == EINTR);
    return Check(count, "reading from a local socket");
}

void LocalSocket::Write(std::string_view bytes) {
    while (!bytes.empty()) {
        ssize_t count = send(_handle, bytes.data(), bytes.size(), MSG_NOSIGNAL);
        if (count < 0 && errno == EINTR) continue;
        bytes.remove_prefix(Check(count, "writing to a local socket"));
    }
}
