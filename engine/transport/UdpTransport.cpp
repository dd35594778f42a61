#include "engine/transport/UdpTransport.h"

#include "engine/transport/LocalNetwork.h"
#include "engine/transport/UdpSocket.h"

static Key256 NewKey() {
    Key256 key;
    FillWithSecretBytes(key);
    return key;
}

UdpTransport::UdpTransport(std::function<double()> clock)
    : StreamTransport("kcp", std::move(clock), NewKey) {}

std::unique_ptr<DatagramSocket> UdpTransport::OpenSocket(int port, std::string& error) {
    return UdpSocket::Open(port, UdpSocket::Use::Connections, error);
}

std::optional<uint32_t> UdpTransport::Resolve(const std::string& host, ClientFault& fault) {
    if (auto ip = Address::ParseIp(host)) return ip;
    auto addresses = ResolveHost(host);
    if (!addresses) return std::nullopt;
    if (addresses->empty()) {
        fault = ClientFault::OnlyIpv6;
        return std::nullopt;
    }
    return Address::ParseIp(addresses->front());
}

// Anyone who finds out about a game already knows its address. The computer's name is nobody's business.
std::string UdpTransport::OwnHost() { return "localhost"; }
