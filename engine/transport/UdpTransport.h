// Play over UDP, on the local network and beyond. Settings and logs call it "kcp".
#pragma once

#include "engine/transport/StreamTransport.h"

class UdpTransport : public StreamTransport {
public:
    // `clock` returns seconds that never run backwards, even while the game is paused.
    explicit UdpTransport(std::function<double()> clock);

protected:
    std::unique_ptr<DatagramSocket> OpenSocket(int port, std::string& error) override;
    std::optional<uint32_t> Resolve(const std::string& host, ClientFault& fault) override;
    std::string OwnHost() override;
};
