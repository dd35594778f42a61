// The host's end for clients that use old-style packets. Members of its lobby can connect, once each.
#pragma once

#include "game/hosting/transport/Ends.h"
#include "game/hosting/transport/LegacyCommon.h"

#include <map>

// Sessions see only IServer; the packet helpers are inherited privately. The transport knows
// clients by connection number, the packets know them by user, and this class maps one to the
// other.
class LegacyServer : public IServer, private LegacyCommon {
public:
    LegacyServer(VessaSteamworks& transport, PlayersPlatform& steam, int maxConnections)
        : LegacyCommon(transport, steam), _maxConnections(maxConnections) {}

    // Packets need no listening socket, so there is nothing that could fail to open.
    bool IsListening() const override { return true; }
    void ReceiveData() override { Receive(); }
    void Send(int connection, std::span<const uint8_t> data, int channel) override;
    void Disconnect(int connection) override;
    uint64_t UserOf(int connection) const override;
    void Shutdown() override;
    void OnPacketsRequested(uint64_t user) override;
    void OnPacketsFailed(uint64_t user) override { End(FindUser(user)); }

private:
    void OnReceiveInternalData(uint8_t message, uint64_t from) override;
    void OnReceiveData(std::span<const uint8_t> data, uint64_t from, int channel) override;
    void Connect(uint64_t user);
    void End(int connection);
    int FindUser(uint64_t user) const; // 0: not connected

    const int _maxConnections;
    // A user appears at most once, which FindUser relies on; Connect ends the old entry before it
    // adds a new one.
    std::map<int, uint64_t> _users; // by connection
    // Only counts up, so a late Send to an ended connection can't reach a newer client.
    int _lastConnection = 0;
};
