// The two ends of a session over the players' platform, as VessaSteamworks drives them. There are two kinds of
// each: on the platform's links (NextClient, NextServer) and on its old-style packets (LegacyClient, LegacyServer).
#pragma once

#include "engine/services/PlayersPlatform.h"

class IClient {
public:
    virtual ~IClient() = default;

    bool Connected = false;
    bool Error = false; // it could not connect, or the connection has ended: another one may take its place

    virtual void Connect(const std::string& host) = 0; // its id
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
    virtual uint64_t UserOf(int connection) const = 0; // 0: there is no such connection
    virtual void Shutdown() = 0;
    virtual void OnLinkChanged(const LinkChange&) {}
    virtual void OnPacketsRequested(uint64_t /*user*/) {}
    virtual void OnPacketsFailed(uint64_t /*user*/) {}
};
