// A client that talks to its host in old-style packets.
#pragma once

#include "game/hosting/transport/Ends.h"
#include "game/hosting/transport/LegacyCommon.h"

// The packet helpers are inherited privately, so the owner sees only IClient, while LegacyCommon
// can still call the two receive overrides below.
class LegacyClient : public IClient, private LegacyCommon {
public:
    LegacyClient(VessaSteamworks& transport, PlayersPlatform& steam) : LegacyCommon(transport, steam) {}

    void Connect(const std::string& host) override;
    void ReceiveData() override;
    void Disconnect() override;
    void Send(std::span<const uint8_t> data, int channel) override;
    void OnPacketsRequested(uint64_t user) override;
    void OnPacketsFailed(uint64_t user) override;

private:
    void OnReceiveInternalData(uint8_t message, uint64_t from) override;
    void OnReceiveData(std::span<const uint8_t> data, uint64_t from, int channel) override;
    void Fail(const std::string& reason);
    void End();

    // The host as it was given, kept for the timeout message.
    std::string _address;
    uint64_t _host = 0; // 0 once the connection has ended
    // In unscaled time; it matters only until the host accepts.
    double _giveUpAt = 0;
};
