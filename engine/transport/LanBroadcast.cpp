#include "engine/transport/LanBroadcast.h"

#include <fmt/format.h>

bool LanBroadcast::Open(int port, std::string& error) {
    _socket = UdpSocket::Open(port, UdpSocket::Use::Broadcasts, error);
    return IsOpen();
}

std::string LanBroadcast::Send(const std::string& address, int port, std::span<const uint8_t> bytes) {
    if (!_socket) return "the socket is closed";
    auto ip = Address::ParseIp(address);
    if (!ip) return fmt::format("'{}' is not an IP address", address);
    return _socket->TrySend({*ip, uint16_t(port)}, bytes);
}

std::optional<LanBroadcast::Datagram> LanBroadcast::Receive() {
    if (!_socket) return std::nullopt;
    Address from;
    auto bytes = _socket->Receive(from);
    if (!bytes) return std::nullopt;
    return Datagram{from.Host(), from.port, *bytes};
}
