// Short datagrams to everybody in the local network, by which games find each other.
#pragma once

#include "engine/transport/UdpSocket.h"

class LanBroadcast {
public:
    struct Datagram {
        std::string address; // of the sender, such as "192.168.1.5"
        int port;
        std::span<const uint8_t> bytes; // until the next call
    };

    // Several programs of one computer may listen on the same port, and all hear what is broadcast to it.
    // Port 0, any free one, serves those that only ask. False, with the reason in `error`, if it can't be
    // had.
    bool Open(int port, std::string& error);
    void Close() { _socket = nullptr; }
    bool IsOpen() const { return _socket != nullptr; }

    // To one computer, or to a network's broadcast address; "255.255.255.255" is the one of the nearest
    // network. Gives what went wrong, or an empty text.
    std::string Send(const std::string& address, int port, std::span<const uint8_t> bytes);
    std::optional<Datagram> Receive();

private:
    std::unique_ptr<UdpSocket> _socket;
};
