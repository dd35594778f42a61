// What both ends have in common that speak in the platform's old-style packets. These know no connections: so a
// client asks for one, and either side says when it ends, with one byte on a channel behind those for data.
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
    void ReceiveChannels();           // data alone: what was said before the end
    void WaitForClose(uint64_t user); // what was said last must leave first

    virtual void OnReceiveInternalData(uint8_t message, uint64_t from) = 0;
    virtual void OnReceiveData(std::span<const uint8_t> data, uint64_t from, int channel) = 0;

    VessaSteamworks& _transport;
    PlayersPlatform& _steam;

private:
    int InternalChannel() const;
};
