#include "engine/transport/StreamServer.h"

#include "engine/transport/Handshake.h"
#include "engine/transport/Transport.h"

namespace {
constexpr double CookiePeriod = 10; // a cookie is good for this period and the next
constexpr int MostDatagramsInAFrame = 100000;
constexpr int MostTurnsInAFrame = 50; // of either kind: an answer costs far more than reading a datagram
constexpr double TurnMemory = 1;
constexpr size_t MostClients = 1000;

constexpr int MostStrangers = 100, MostStrangersOfOneAddress = 6;
constexpr double StrangerSeconds = 15, PatienceInCrowd = 1;
constexpr size_t StrangerBytes = 16 << 10;
}

StreamServer::StreamServer(Transport& owner, std::unique_ptr<DatagramSocket> socket, const HashKey& secret,
                           double timeout)
    : _owner(owner), _socket(std::move(socket)), _secret(secret), _timeout(timeout) {}

ReliableStream::SendDatagram StreamServer::SendTo(const Address& address) {
    return [this, address](auto datagram) { _socket->Send(address, datagram); };
}

// Notices may end connections while we go through them: so we go through ids, and look each one up.
std::vector<int> StreamServer::Ids() const {
    std::vector<int> ids;
    for (auto& [id, client] : _clients) ids.push_back(id);
    return ids;
}

void StreamServer::Send(int connection, std::span<const uint8_t> message, int channel) {
    auto client = _clients.find(connection);
    if (client != _clients.end()) client->second->stream.Send(message, channel);
}

std::string StreamServer::ClientAddress(int connection) const {
    auto client = _clients.find(connection);
    return client == _clients.end() ? "" : client->second->address.Host();
}

std::optional<Digest> StreamServer::Line(int connection) const {
    auto client = _clients.find(connection);
    return client == _clients.end() ? std::nullopt : std::optional(client->second->stream.Name());
}

void StreamServer::Receive(double now) {
    Address from;
    _hellos.BeginFrame(now);
    _connects.BeginFrame(now);
    for (int i = 0; i < MostDatagramsInAFrame && !_stopped; i++) {
        auto datagram = _socket->Receive(from);
        if (!datagram) break;
        ReceiveDatagram(from, *datagram, now);
    }
    for (int id : Ids()) {
        DeliverInbox(id);
        auto client = _clients.find(id);
        if (client == _clients.end()) continue;
        if (IsNuisance(*client->second, now))
            Disconnect(id, now);
        else if (client->second->stream.Ended())
            End(id, now);
    }
}

void StreamServer::Trust(int connection) {
    auto client = _clients.find(connection);
    if (client != _clients.end()) client->second->stranger = false;
}

bool StreamServer::IsNuisance(const Client& client, double now) const {
    return client.stranger && (client.received > StrangerBytes || now - client.began > StrangerSeconds);
}

// Players speak at once. When it gets crowded, whoever has said least in a second makes room.
bool StreamServer::FindRoomForStranger(const Address& from, double now) {
    int all = 0, neighbours = 0;
    const Client* quietest = nullptr;
    for (auto& [id, client] : _clients) {
        if (!client->stranger) continue;
        ++all;
        neighbours += client->address.ip == from.ip;
        if (now - client->began > PatienceInCrowd && (!quietest || client->received < quietest->received))
            quietest = client;
    }
    if (neighbours >= MostStrangersOfOneAddress) return false;
    if (all < MostStrangers) return true;
    if (quietest) Disconnect(quietest->id, now);
    return quietest;
}

void StreamServer::ReceiveDatagram(const Address& from, std::span<const uint8_t> datagram, double now) {
    if (auto question = Handshake::Read(datagram)) {
        Answer(from, *question, now);
        return;
    }
    auto known = _byAddress.find(from);
    if (known == _byAddress.end()) {
        _dropped++;
        return;
    }
    Client& client = *known->second;
    if (client.stranger) client.received += datagram.size();
    if (IsNuisance(client, now) || !client.stream.Receive(datagram, now)) _dropped++;
}

void StreamServer::Turns::BeginFrame(double now) {
    _first = _again = 0;
    if (now < _servedUntil) return;
    _served.clear();
    _servedUntil = now + TurnMemory;
}

bool StreamServer::Turns::Take(const Address& from) {
    int& taken = _served.contains(from.ip) ? _again : _first;
    if (taken >= MostTurnsInAFrame) return false;
    ++taken;
    _served.insert(from.ip);
    return true;
}

void StreamServer::Answer(const Address& from, const Handshake& question, double now) {
    auto period = uint64_t(now / CookiePeriod);
    if (question.kind == Handshake::Hello && _hellos.Take(from)) {
        Handshake cookie{Handshake::Cookie, question.number, CookieFor(from, question.number, period)};
        _socket->Send(from, cookie.Write().Written());
        return;
    }
    bool isGood = question.kind == Handshake::Connect &&
                  (question.cookie == CookieFor(from, question.number, period) ||
                   question.cookie == CookieFor(from, question.number, period - 1));
    if (!isGood || !_connects.Take(from)) {
        _dropped++;
        return;
    }
    auto known = _byAddress.find(from);
    if (known != _byAddress.end() && known->second->stream.Key() == question.Key()) {
        known->second->stream.Greet(); // our first answer was lost, or the question was doubled on its way
        return;
    }
    Accept(from, question.Key(), now);
}

uint64_t StreamServer::CookieFor(const Address& address, uint64_t number, uint64_t period) const {
    DatagramWriter text;
    text.Put(address.ip);
    text.Put(address.port);
    text.Put(number);
    text.Put(period);
    return KeyedHash(_secret, text.Written());
}

void StreamServer::Accept(const Address& from, const HashKey& key, double now) {
    // A client that comes again from the same port has lost its former connection.
    auto former = _byAddress.find(from);
    if (former != _byAddress.end() && _clients.contains(former->second->id)) End(former->second->id, now);
    if (_stopped || _clients.size() >= MostClients || !FindRoomForStranger(from, now)) return;

    int id = ++_lastId;
    auto client = std::make_unique<Client>(Client{id, from, ReliableStream(key, now, _timeout), now});
    _clients[id] = client.get();
    _byAddress[from] = std::move(client);
    _owner.onServerConnected(id, from.Host());
}

void StreamServer::DeliverInbox(int connection) {
    auto client = _clients.find(connection);
    if (client == _clients.end()) return;
    StreamInbox inbox = client->second->stream.TakeInbox();
    for (auto& message : inbox.messages) {
        if (!_clients.contains(connection)) return;
        _owner.onServerData(connection, inbox.Bytes(message), message.channel);
    }
}

void StreamServer::Flush(double now) {
    for (int id : Ids()) {
        auto client = _clients.find(id);
        if (client == _clients.end()) continue;
        ReliableStream& stream = client->second->stream;
        stream.Flush(now, SendTo(client->second->address));
        if (stream.Ended()) End(id, now);
    }
    for (auto at = _byAddress.begin(); at != _byAddress.end();) {
        Client& client = *at->second;
        if (_clients.contains(client.id)) {
            ++at;
            continue;
        }
        client.stream.Flush(now, SendTo(client.address));
        at = now >= client.forgetAt ? _byAddress.erase(at) : std::next(at);
    }
}

void StreamServer::Disconnect(int connection, double now) {
    auto client = _clients.find(connection);
    if (client == _clients.end()) return;
    client->second->stream.Close(now, SendTo(client->second->address));
    End(connection, now);
}

// The client is kept in mind until its cookie is no longer good: a late copy of its datagrams must not open
// a connection again, and it may not have heard yet that this one has ended.
void StreamServer::End(int connection, double now) {
    Client& client = *_clients.at(connection);
    client.forgetAt = now + 2 * CookiePeriod;
    _clients.erase(connection);
    std::string fault = client.stream.Fault();
    if (!fault.empty()) _owner.onServerError(connection, fault);
    _owner.onServerDisconnected(connection);
}

void StreamServer::Stop(double now) {
    _stopped = true;
    for (auto& [id, client] : _clients) client->stream.Close(now, SendTo(client->address));
    _clients.clear();
    _byAddress.clear();
}
