// What both ends share when they use the platform's old-style packets. As these have no connections, a client asks
// for one, and either side announces its end, with one byte on a channel after those for data.
#pragma once

#include "engine/services/PlayersPlatform.h"

class VessaSteamworks;

class LegacyCommon {
public:
    virtual ~LegacyCommon() = default;

protected:
    enum InternalMessages : uint8_t { CONNECT, ACCEPT_CONNECT, DISCONNECT };

    LegacyCommon(VessaSteamworks& transport, PlayersPlatform& steam) : _transport(transport), _steam(steam) {}

    void SendInternal(uint64_t user, InternalMessages message);
    bool SendData(uint64_t user, std::span<const uint8_t> data, int channel);
    void Receive();
    void ReceiveChannels();           // data only, sent before the end
    void WaitForClose(uint64_t user); // the last messages must be sent first

    virtual void OnReceiveInternalData(uint8_t message, uint64_t from) = 0;
    virtual void OnReceiveData(std::span<const uint8_t> data, uint64_t from, int channel) = 0;

    VessaSteamworks& _transport;
    PlayersPlatform& _steam;

private:
    int InternalChannel() const;
};
