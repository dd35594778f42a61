// A transport made of ReliableStreams over datagram sockets. The derived class determines the kind of
// sockets: UdpTransport, or MemoryTransport in tests.
#pragma once

#include "engine/transport/DatagramSocket.h"
#include "engine/transport/Transport.h"

#include <memory>

class StreamClient;
class StreamServer;

class StreamTransport : public Transport {
public:
    int port = 7777;            // where the server listens, and where clients connect unless told otherwise
    double connectTimeout = 10; // seconds
    double timeout = 30;        // of silence, until a connection counts as lost; loading can take a while

    ~StreamTransport() override;

    bool Available() override { return true; }
    int GetMaxPacketSize(int channel) override;

    void ClientConnect(const std::string& address) override;
    void ClientConnect(const Uri& uri) override;
    bool ClientConnected() override;
    void ClientSend(Bytes message, int channel) override;
    void ClientDisconnect() override;
    std::optional<Digest> ClientLine() override;

    void ServerStart() override;
    bool ServerActive() override { return _server != nullptr; }
    Uri ServerUri() override;
    void ServerSend(int connection, Bytes message, int channel) override;
    void ServerDisconnect(int connection) override;
    void ServerTrust(int connection) override;
    std::string ServerGetClientAddress(int connection) override;
    std::optional<Digest> ServerLine(int connection) override;
    void ServerStop() override;

    void ClientEarlyUpdate() override;
    void ServerEarlyUpdate() override;
    void ClientLateUpdate() override;
    void ServerLateUpdate() override;
    void Shutdown() override;

    // Where the server listens; useful if `port` was 0, which means any free one.
    int ServerPort() const;
    // The number of datagrams that were damaged, forged or stray.
    int Dropped() const;
    // Clients that the server knows, and those that have left in the last few seconds.
    size_t ServerRemembers() const;

protected:
    StreamTransport(std::string scheme, std::function<double()> clock, std::function<Key256()> newKey);

    // Null, with the reason in `error`, if the port isn't available. Port 0 means any.
    virtual std::unique_ptr<DatagramSocket> OpenSocket(int port, std::string& error) = 0;
    // Null, with the reason in `fault`, if nothing can be sent to a computer of that name.
    virtual std::optional<uint32_t> Resolve(const std::string& host, ClientFault& fault) = 0;
    virtual std::string OwnHost() = 0;

private:
    void Connect(const std::string& host, int port);
    void RefuseConnect(ClientFault fault, const std::string& reason);

    std::string _scheme;
    std::function<double()> _clock;
    std::function<Key256()> _newKey; // secret ones
    // Notices can end them while they run, so each call holds on to them a little longer.
    std::shared_ptr<StreamClient> _client;
    std::shared_ptr<StreamServer> _server;
};
