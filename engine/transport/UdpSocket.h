// A UDP socket over IPv4 that never waits.
#pragma once

#include "engine/transport/DatagramSocket.h"

#include <memory>

class UdpSocket : public DatagramSocket {
public:
    enum class Use {
        Connections, // has its port to itself
        Broadcasts   // can send broadcasts, and shares its port with other programs that listen for them
    };
    // Port 0 means any free one. Null, with what to do about it in `error`, if the port isn't available.
    static std::unique_ptr<UdpSocket> Open(int port, Use use, std::string& error);
    ~UdpSocket() override;

    int Port() const override;
    void Send(const Address& to, std::span<const uint8_t> datagram) override { TrySend(to, datagram); }
    // Returns the system's message if the datagram was not sent, otherwise an empty text.
    std::string TrySend(const Address& to, std::span<const uint8_t> datagram);
    std::optional<std::span<const uint8_t>> Receive(Address& from) override;

private:
    explicit UdpSocket(int handle) : _handle(handle) {}

    int _handle;
    uint8_t _received[2048];
};
