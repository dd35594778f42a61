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
    int on = 1;
    setsockopt(handle, IPPROTO_IP, IP_PKTINFO, &on, sizeof on); // for Address::ownIp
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
    iovec bytes{const_cast<uint8_t*>(datagram.data()), datagram.size()};
    alignas(cmsghdr) char control[CMSG_SPACE(sizeof(in_pktinfo))]{};
    msghdr message{.msg_name = &address, .msg_namelen = sizeof address, .msg_iov = &bytes, .msg_iovlen = 1};
    if (to.ownIp) {
        message.msg_control = control;
        message.msg_controllen = sizeof control;
        *CMSG_FIRSTHDR(&message) = {CMSG_LEN(sizeof(in_pktinfo)), IPPROTO_IP, IP_PKTINFO};
        in_pktinfo own{.ipi_spec_dst = {htonl(to.ownIp)}};
        std::memcpy(CMSG_DATA(CMSG_FIRSTHDR(&message)), &own, sizeof own);
    }
    if (sendmsg(_handle, &message, 0) >= 0) return "";
    // This computer may not have that address any more.
    return to.ownIp ? TrySend({to.ip, to.port}, datagram) : std::strerror(errno);
}

std::optional<std::span<const uint8_t>> UdpSocket::Receive(Address& from) {
    sockaddr_in sender{};
    iovec bytes{_received, sizeof _received};
    alignas(cmsghdr) char control[CMSG_SPACE(sizeof(in_pktinfo))];
    msghdr message{.msg_name = &sender,
                   .msg_namelen = sizeof sender,
                   .msg_iov = &bytes,
                   .msg_iovlen = 1,
                   .msg_control = control,
                   .msg_controllen = sizeof control};
    ssize_t size;
    do size = recvmsg(_handle, &message, 0);
    while (size < 0 && errno == EINTR);
    if (size < 0) return std::nullopt;
    in_pktinfo own{};
    if (const cmsghdr* part = CMSG_FIRSTHDR(&message)) std::memcpy(&own, CMSG_DATA(part), sizeof own);
    from = {ntohl(sender.sin_addr.s_addr), ntohs(sender.sin_port), ntohl(own.ipi_spec_dst.s_addr)};
    return std::span<const uint8_t>(_received, size_t(size));
}
