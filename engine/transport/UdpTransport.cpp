#include "engine/transport/UdpTransport.h"

#include "engine/transport/LocalNetwork.h"
#include "engine/transport/UdpSocket.h"

#include <random>

namespace {
// From the system's secure generator.
uint64_t SecretNumber() {
    std::random_device device;
    return uint64_t(device()) << 32 | device();
}
}

UdpTransport::UdpTransport(std::function<double()> clock)
    : StreamTransport("kcp", std::move(clock), SecretNumber) {}

std::unique_ptr<DatagramSocket> UdpTransport::OpenSocket(int port, std::string& error) {
    return UdpSocket::Open(port, UdpSocket::Use::Connections, error);
}

std::optional<uint32_t> UdpTransport::Resolve(const std::string& host) {
    if (auto ip = Address::ParseIp(host)) return ip;
    auto addresses = ResolveHost(host);
    if (!addresses || addresses->empty()) return std::nullopt;
    return Address::ParseIp(addresses->front());
}

std::string UdpTransport::OwnHost() { return HostName(); }
