// A UDP socket over IPv4 that never waits.
#pragma once

#include "engine/transport/DatagramSocket.h"

#include <memory>

class UdpSocket : public DatagramSocket {
public:
    enum class Use {
        Connections, // has its port for itself
        Broadcasts   // may send broadcasts, and shares its port with other programs that listen for them
    };
    // Port 0 takes any free one. None, with what to do about it in `error`, if it can't be had.
    static std::unique_ptr<UdpSocket> Open(int port, Use use, std::string& error);
    ~UdpSocket() override;

    int Port() const override;
    void Send(const Address& to, std::span<const uint8_t> datagram) override { TrySend(to, datagram); }
    // Gives the system's message if the datagram did not leave, else an empty text.
    std::string TrySend(const Address& to, std::span<const uint8_t> datagram);
    std::optional<std::span<const uint8_t>> Receive(Address& from) override;

private:
    explicit UdpSocket(int handle) : _handle(handle) {}

    int _handle;
    uint8_t _received[2048];
};
