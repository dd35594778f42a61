// The host's end of its clients' links. Members of its lobby can connect, once each.
#pragma once

#include "game/hosting/transport/Ends.h"
#include "game/hosting/transport/SendBacklog.h"

#include <map>

class VessaSteamworks;

class NextServer : public IServer {
public:
    NextServer(VessaSteamworks& transport, PlayersPlatform& steam, int maxConnections);

    bool IsListening() const override { return _listens; }
    void ReceiveData() override;
    void Send(int connection, std::span<const uint8_t> data, int channel) override;
    void Disconnect(int connection) override;
    void FlushData() override;
    uint64_t UserOf(int connection) const override;
    void Shutdown() override;
    void OnLinkChanged(const LinkChange& change) override;

private:
    struct Client {
        uint32_t link;
        uint64_t user;
        SendBacklog backlog = {};
    };

    void Answer(const LinkChange& asking);
    void Welcome(const LinkChange& connected);
    bool TakeMessages(int connection); // returns whether there were any
    void End(int connection, const char* text);
    int FindLink(uint32_t link) const; // 0: no client has it
    std::vector<int> Ids() const;

    VessaSteamworks& _transport;
    PlayersPlatform& _steam;
    const int _maxConnections;
    bool _listens;
    std::map<int, Client> _clients; // by connection
    int _lastConnection = 0;
};
