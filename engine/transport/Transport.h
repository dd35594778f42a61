// Carries messages between a server and its clients. The session above it uses every transport in the same
// way: UDP, a link within one process, or one that the game adds.
//
// A transport acts as the client or the server. A message arrives whole, as it was sent, on its channel.
//
// Once a frame, in this order:
//   ClientEarlyUpdate, ServerEarlyUpdate   near its start: arrived messages are delivered
//   ClientLateUpdate, ServerLateUpdate     at its end: messages are sent out
//
// Notices can also come from within ClientConnect, ClientSend, ServerSend, ClientDisconnect, ServerDisconnect
// and the late updates. They can call the transport, even to end the connection that they are about.
#pragma once

#include "engine/data/Crypto.h"
#include "engine/transport/Uri.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>

// Why a client has no connection.
enum class ClientFault : uint8_t { BadAddress, UnknownName, OnlyIpv6, Other };

class Transport {
public:
    static constexpr int Reliable = 0;   // every message arrives, in order
    static constexpr int Unreliable = 1; // can be lost, and can overtake others
    static constexpr int LargestMessage = 524288;

    using Bytes = std::span<const uint8_t>;

    virtual ~Transport() = default;

    // Whether this machine can use it right now.
    virtual bool Available() = 0;
    // The largest message that a channel takes.
    virtual int GetMaxPacketSize(int channel) = 0;

    // Starts to connect. onClientConnected or onClientDisconnected reports the result.
    virtual void ClientConnect(const std::string& address) = 0;
    // The same. Throws std::invalid_argument for the address of another kind of transport.
    virtual void ClientConnect(const Uri& uri) = 0;
    virtual bool ClientConnected() = 0;
    virtual void ClientSend(Bytes message, int channel) = 0;
    // Also cancels an attempt to connect, and clears away the remains of a lost connection.
    virtual void ClientDisconnect() = 0;
    // The line's name: both ends of a connection, and nobody else, have the same one, and no other connection
    // ever has it. Whoever signs it proves who they are on this line, and on no other. Empty if the transport
    // itself vouches for who is there, or if nothing is connected.
    virtual std::optional<Digest> ClientLine() = 0;

    // If it can't start, onServerError says why, for connection 0, and ServerActive stays false.
    virtual void ServerStart() = 0;
    virtual bool ServerActive() = 0;
    // Where clients reach this server.
    virtual Uri ServerUri() = 0;
    virtual void ServerSend(int connection, Bytes message, int channel) = 0;
    virtual void ServerDisconnect(int connection) = 0;
    // The session knows this client now. Until then a transport can treat it as a stranger, with little time
    // and little data to send.
    virtual void ServerTrust(int) {}
    // The client's address without its port, so that it stays the same when the client returns.
    virtual std::string ServerGetClientAddress(int connection) = 0;
    virtual std::optional<Digest> ServerLine(int connection) = 0; // as ClientLine
    // Ends all connections, without a notice for each.
    virtual void ServerStop() = 0;

    virtual void ClientEarlyUpdate() = 0;
    virtual void ServerEarlyUpdate() = 0;
    virtual void ClientLateUpdate() = 0;
    virtual void ServerLateUpdate() = 0;

    // Ends whatever is running.
    virtual void Shutdown() = 0;

    // Notices, set by the session. Every connection that was reported is reported gone once, whoever ended
    // it, unless the whole server stops; a failed attempt to connect is reported gone too. Connection ids
    // start at 1 and are never reused; 0 is the host's own client, which needs no transport. A message's
    // bytes are valid until the notice returns.
    std::function<void()> onClientConnected = [] {};
    std::function<void(Bytes message, int channel)> onClientData = [](auto&&...) {};
    std::function<void()> onClientDisconnected = [] {};
    std::function<void(ClientFault fault, const std::string& reason)> onClientError = [](auto&&...) {};

    std::function<void(int connection, const std::string& address)> onServerConnected = [](auto&&...) {};
    std::function<void(int connection, Bytes message, int channel)> onServerData = [](auto&&...) {};
    std::function<void(int connection)> onServerDisconnected = [](auto&&...) {};
    std::function<void(int connection, const std::string& reason)> onServerError = [](auto&&...) {};
};
