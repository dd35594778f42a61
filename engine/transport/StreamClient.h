// The client's end of a connection: the handshake, then a ReliableStream.
#pragma once

#include "engine/transport/DatagramSocket.h"
#include "engine/transport/ReliableStream.h"

#include <memory>

class Transport;
enum class ClientFault : uint8_t;

class StreamClient {
public:
    // `secretKey` is new, and for this connection alone. Notices go to `owner`.
    StreamClient(Transport& owner, std::unique_ptr<DatagramSocket> socket, const Address& server,
                 const Key256& secretKey, double now, double connectTimeout, double timeout);

    bool Connected() const { return _connected; }
    bool Ended() const { return _ended; }
    int Dropped() const { return _dropped; }
    const Digest& Line() const { return _line; } // its name, once it is connected

    void Send(std::span<const uint8_t> message, int channel);
    void Receive(double now);
    void Flush(double now);
    void Disconnect(double now);

private:
    void Ask(double now);
    bool ReadAnswer(std::span<const uint8_t> datagram, double now);
    void DeliverInbox();
    void End(ClientFault fault, const std::string& reason);

    Transport& _owner;
    std::unique_ptr<DatagramSocket> _socket;
    Address _server;
    Address _heardFrom; // differs if the server's computer has another address now
    ReliableStream::SendDatagram _sendDatagram;
    double _timeout, _connectTimeout;
    // A slow computer can take long for the frame before the first question, and for those in which answers
    // arrive.
    double _giveUpAt = -1;
    double _askAt;
    int _asked = 0, _askedInAll = 0;
    KeyExchange _exchange;
    std::optional<uint64_t> _cookie;         // once the server's has arrived
    std::unique_ptr<ReliableStream> _stream; // once its key has arrived
    Digest _line{};
    bool _connected = false;
    bool _ended = false;
    int _dropped = 0;
};
