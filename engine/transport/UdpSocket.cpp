#include "engine/transport/UdpSocket.h"

#include <cerrno>
#include <cstring>
#include <fmt/format.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

namespace {
// Holds the datagrams of a slow frame. The system can grant less.
constexpr int BufferSize = 4 << 20;

sockaddr_in ToSystem(const Address& address) {
    sockaddr_in result{};
    result.sin_family = AF_INET;
    result.sin_addr.s_addr = htonl(address.ip);
    result.sin_port = htons(address.port);
    return result;
}
}

std::unique_ptr<UdpSocket> UdpSocket::Open(int port, Use use, std::string& error) {
    if (port < 0 || port > 65535) {
        error = fmt::format("there is no UDP port {}; ports go from 1 to 65535", port);
        return nullptr;
    }
    int handle = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (handle < 0) {
        error = fmt::format("no UDP socket is available: {}", std::strerror(errno));
        return nullptr;
    }
    std::unique_ptr<UdpSocket> result(new UdpSocket(handle));

    auto option = [&](int name, int value) { setsockopt(handle, SOL_SOCKET, name, &value, sizeof value); };
    option(SO_RCVBUF, BufferSize);
    option(SO_SNDBUF, BufferSize);
    if (use == Use::Broadcasts) {
        option(SO_BROADCAST, 1);
        option(SO_REUSEADDR, 1);
    }
    sockaddr_in own = ToSystem({INADDR_ANY, uint16_t(port)});
    if (bind(handle, reinterpret_cast<sockaddr*>(&own), sizeof own) == 0) return result;

    if (errno == EADDRINUSE) {
        error = fmt::format(
            "UDP port {} is in use. Another game on this computer may be hosting: end it first", port);
    } else {
        error = fmt::format("UDP port {} can't be used: {}", port, std::strerror(errno));
    }
    return nullptr;
}

UdpSocket::~UdpSocket() { close(_handle); }

int UdpSocket::Port() const {
    sockaddr_in own{};
    socklen_t size = sizeof own;
    getsockname(_handle, reinterpret_cast<sockaddr*>(&own), &size);
    return ntohs(own.sin_port);
}

std::string UdpSocket::TrySend(const Address& to, std::span<const uint8_t> datagram) {
    sockaddr_in address = ToSystem(to);
    ssize_t sent = sendto(_handle, datagram.data(), datagram.size(), 0, reinterpret_cast<sockaddr*>(&address),
                          sizeof address);
    return sent < 0 ? std::strerror(errno) : "";
}

std::optional<std::span<const uint8_t>> UdpSocket::Receive(Address& from) {
    sockaddr_in sender{};
    socklen_t senderSize = sizeof sender;
    ssize_t size;
    do
        size = recvfrom(_handle, _received, sizeof _received, 0, reinterpret_cast<sockaddr*>(&sender),
                        &senderSize);
    while (size < 0 && errno == EINTR);
    if (size < 0) return std::nullopt;
    from = {ntohl(sender.sin_addr.s_addr), ntohs(sender.sin_port)};
    return std::span<const uint8_t>(_received, size_t(size));
}
