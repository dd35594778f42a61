// The server's end of all its connections: answers handshakes and keeps a ReliableStream for each client.
//
// A client is a stranger until the session trusts it: it must identify itself soon, with few bytes, and only
// a few from the same address are let in at a time.
#pragma once

#include "engine/transport/DatagramSocket.h"
#include "engine/transport/Handshake.h"
#include "engine/transport/KeyedHash.h"
#include "engine/transport/ReliableStream.h"

#include <map>
#include <memory>
#include <set>

class Transport;

class StreamServer {
public:
    // `newKey` returns secret ones. Notices go to `owner`.
    StreamServer(Transport& owner, std::unique_ptr<DatagramSocket> socket, std::function<Key256()> newKey,
                 double timeout);

    int Port() const { return _socket->Port(); }
    int Dropped() const { return _dropped; }
    // Clients, and traces of those that left a moment ago.
    size_t Remembered() const { return _byAddress.size(); }

    void Send(int connection, std::span<const uint8_t> message, int channel);
    std::string ClientAddress(int connection) const;
    std::optional<Digest> Line(int connection) const;
    void Receive(double now);
    void Flush(double now);
    void Disconnect(int connection, double now);
    void Trust(int connection);
    void Stop(double now);

private:
    struct Client {
        int id;
        Address address;
        Key256 key;        // the client's public one
        Handshake welcome; // sent again if it asks again
        Digest line;
        ReliableStream stream;
        double began;
        bool reported = false; // to the session: as soon as it speaks, which shows that it has our welcome
        bool stranger = true;
        size_t received = 0; // bytes, while it is a stranger
        double forgetAt = 0; // once it has ended
    };

    // Decides who gets an answer while many are asking, since answering costs far more than reading a datagram.
    // Those left out will ask again, and those who were answered a moment ago come last.
    class Turns {
    public:
        explicit Turns(int most) : _most(most) {}
        void BeginFrame(double now);
        bool Take(const Address& from);

    private:
        int _most;                  // per frame, of each kind
        std::set<uint32_t> _served; // a moment ago
        double _servedUntil = 0;
        int _first = 0, _again = 0; // in this frame
    };

    void ReceiveDatagram(const Address& from, std::span<const uint8_t> datagram, double now);
    void Answer(const Address& from, const Handshake& question, double now);
    uint64_t CookieFor(const Address& address, const Key256& key, uint64_t period) const;
    void Accept(const Address& from, const Handshake& question, double now);
    void Move(const Address& to, const Handshake& question, double now);
    bool FindRoomForStranger(const Address& from, double now);
    bool IsNuisance(const Client& client, double now) const;
    void DeliverInbox(int connection);
    void End(int connection, double now);
    std::vector<int> Ids() const;
    ReliableStream::SendDatagram SendTo(const Address& address);

    Transport& _owner;
    std::unique_ptr<DatagramSocket> _socket;
    std::function<Key256()> _newKey;
    HashKey _cookieKey;
    double _timeout;
    int _lastId = 0;
    std::map<int, Client*> _clients;                       // those that are connected
    std::map<Address, std::unique_ptr<Client>> _byAddress; // including those that have just ended
    // Separate, since made-up addresses can say hello but not connect. Fewer can connect, as that takes new
    // keys.
    Turns _hellos{50}, _connects{10};
    bool _stopped = false;
    int _dropped = 0;
};
