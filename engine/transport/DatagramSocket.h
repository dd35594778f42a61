// What streams need from the network: datagrams to and from addresses. UdpSocket is the real one,
// MemoryNetwork provides simulated ones.
#pragma once

#include <compare>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <tuple>

struct Address {
    uint32_t ip = 0; // 192.168.1.5 is 0xC0A80105
    uint16_t port = 0;
    // Which of this computer's own addresses a datagram from there came to. Answers should leave from the same
    // one: firewalls, routers and clients drop others. 0 leaves the choice to the system.
    uint32_t ownIp = 0;

    std::string Host() const;
    static std::optional<uint32_t> ParseIp(std::string_view text);

    // It is the same address, whichever of ours it writes to.
    bool operator==(const Address& other) const { return ip == other.ip && port == other.port; }
    auto operator<=>(const Address& other) const {
        return std::tie(ip, port) <=> std::tie(other.ip, other.port);
    }
};

class DatagramSocket {
public:
    virtual ~DatagramSocket() = default;

    virtual int Port() const = 0;
    // Never waits. A datagram that can't be sent is lost, as datagrams are.
    virtual void Send(const Address& to, std::span<const uint8_t> datagram) = 0;
    // The next datagram that has arrived, if any; its bytes are valid until the next call.
    virtual std::optional<std::span<const uint8_t>> Receive(Address& from) = 0;
};
