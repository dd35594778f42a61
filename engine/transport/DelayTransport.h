// Makes another transport slower and worse, to find out on a single computer how the game plays from afar. It
// delays what this side sends; for a delay both ways, use it on both sides.
#pragma once

#include "engine/transport/Transport.h"

#include <deque>
#include <memory>
#include <random>
#include <vector>

class DelayTransport : public Transport {
public:
    double latency = 0.1; // seconds that each message waits
    double jitter = 0.02; // up to this much longer
    double loss = 0.02;   // the share of unreliable messages that are never sent

    DelayTransport(std::unique_ptr<Transport> inner, std::function<double()> clock, unsigned seed = 1);

    bool Available() override { return _inner->Available(); }
    int GetMaxPacketSize(int channel) override { return _inner->GetMaxPacketSize(channel); }

    void ClientConnect(const std::string& address) override { _inner->ClientConnect(address); }
    void ClientConnect(const Uri& uri) override { _inner->ClientConnect(uri); }
    bool ClientConnected() override { return _inner->ClientConnected(); }
    void ClientSend(Bytes message, int channel) override { Hold(0, message, channel); }
    void ClientDisconnect() override;
    std::optional<Digest> ClientLine() override { return _inner->ClientLine(); }

    void ServerStart() override { _inner->ServerStart(); }
    bool ServerActive() override { return _inner->ServerActive(); }
    Uri ServerUri() override { return _inner->ServerUri(); }
    void ServerSend(int connection, Bytes message, int channel) override {
        Hold(connection, message, channel);
    }
    void ServerDisconnect(int connection) override { _inner->ServerDisconnect(connection); }
    void ServerTrust(int connection) override { _inner->ServerTrust(connection); }
    std::string ServerGetClientAddress(int connection) override {
        return _inner->ServerGetClientAddress(connection);
    }
    std::optional<Digest> ServerLine(int connection) override { return _inner->ServerLine(connection); }
    void ServerStop() override;

    void ClientEarlyUpdate() override { _inner->ClientEarlyUpdate(); }
    void ServerEarlyUpdate() override { _inner->ServerEarlyUpdate(); }
    void ClientLateUpdate() override;
    void ServerLateUpdate() override;
    void Shutdown() override;

private:
    struct Message {
        int connection; // 0: to the server
        std::vector<uint8_t> bytes;
        double leavesAt;
    };

    void Hold(int connection, Bytes message, int channel);
    void Release();

    std::unique_ptr<Transport> _inner;
    std::function<double()> _clock;
    std::minstd_rand _random;
    std::deque<Message> _held[2]; // by channel
};
