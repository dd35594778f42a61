// The two ends of a session over the players' platform, as used by VessaSteamworks. Each comes in two kinds: on the
// platform's links (NextClient, NextServer) and on its old-style packets (LegacyClient, LegacyServer).
#pragma once

#include "engine/services/PlayersPlatform.h"

class IClient {
public:
    virtual ~IClient() = default;

    bool Connected = false;
    bool Error = false; // it couldn't connect, or the connection has ended; it can be replaced

    virtual void Connect(const std::string& host) = 0; // the host's id
    virtual void ReceiveData() = 0;
    virtual void Disconnect() = 0;
    virtual void FlushData() {}
    virtual void Send(std::span<const uint8_t> data, int channel) = 0;
    virtual void OnLinkChanged(const LinkChange&) {}
    virtual void OnPacketsRequested(uint64_t /*user*/) {}
    virtual void OnPacketsFailed(uint64_t /*user*/) {}
};

class IServer {
public:
    virtual ~IServer() = default;

    virtual bool IsListening() const = 0;
    virtual void ReceiveData() = 0;
    virtual void Send(int connection, std::span<const uint8_t> data, int channel) = 0;
    virtual void Disconnect(int connection) = 0;
    virtual void FlushData() {}
    virtual uint64_t UserOf(int connection) const = 0; // 0: no such connection
    virtual void Shutdown() = 0;
    virtual void OnLinkChanged(const LinkChange&) {}
    virtual void OnPacketsRequested(uint64_t /*user*/) {}
    virtual void OnPacketsFailed(uint64_t /*user*/) {}
};
