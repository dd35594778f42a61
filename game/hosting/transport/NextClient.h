// A client on a link to its host.
#pragma once

#include "game/hosting/transport/Ends.h"
#include "game/hosting/transport/SendBacklog.h"

class VessaSteamworks;

class NextClient : public IClient {
public:
    NextClient(VessaSteamworks& transport, PlayersPlatform& steam) : _transport(transport), _steam(steam) {}

    void Connect(const std::string& host) override;
    void ReceiveData() override;
    void Disconnect() override;
    void FlushData() override;
    void Send(std::span<const uint8_t> data, int channel) override;
    void OnLinkChanged(const LinkChange& change) override;

private:
    bool TakeMessages();                  // returns whether there were any
    void Fail(const std::string& reason); // ends the attempt to connect
    void End(const char* text);

    VessaSteamworks& _transport;
    PlayersPlatform& _steam;
    std::string _host;
    uint32_t _link = 0;
    double _giveUpAt = 0;
    SendBacklog _backlog;
};
