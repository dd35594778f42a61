// Short datagrams to everybody on the local network, with which games find each other.
#pragma once

#include "engine/transport/UdpSocket.h"

class LanBroadcast {
public:
    struct Datagram {
        std::string address; // of the sender, such as "192.168.1.5"
        int port;
        std::span<const uint8_t> bytes; // valid until the next call
    };

    // Several programs on one computer can listen on the same port, and all of them get what is broadcast to
    // it. Port 0, any free one, is enough for those that only ask. If the port isn't available, returns
    // false, with the reason in `error`.
    bool Open(int port, std::string& error);
    void Close() { _socket = nullptr; }
    bool IsOpen() const { return _socket != nullptr; }

    // To one computer, or to a network's broadcast address; "255.255.255.255" is the nearest network's.
    // Returns what went wrong, or an empty text.
    std::string Send(const std::string& address, int port, std::span<const uint8_t> bytes);
    std::optional<Datagram> Receive();

private:
    std::unique_ptr<UdpSocket> _socket;
};
