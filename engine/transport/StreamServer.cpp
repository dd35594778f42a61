#include "engine/transport/StreamServer.h"

#include "engine/transport/LineKeys.h"
#include "engine/transport/Transport.h"

namespace {
constexpr double CookiePeriod = 10; // a cookie is valid for this period and the next
constexpr int MostDatagramsInAFrame = 100000;
constexpr double TurnMemory = 1;
constexpr size_t MostClients = 1000;

constexpr int MostStrangers = 100, MostStrangersOfOneAddress = 6;
constexpr double StrangerSeconds = 15, PatienceInCrowd = 1;
constexpr size_t StrangerBytes = 16 << 10;
}

StreamServer::StreamServer(Transport& owner, std::unique_ptr<DatagramSocket> socket,
                           std::function<Key256()> newKey, double timeout)
    : _owner(owner), _socket(std::move(socket)), _newKey(std::move(newKey)), _timeout(timeout) {
    std::memcpy(&_cookieKey, _newKey().data(), sizeof _cookieKey);
}

ReliableStream::SendDatagram StreamServer::SendTo(const Address& address) {
    return [this, address](auto datagram) { _socket->Send(address, datagram); };
}

// Notices can end connections while we go through them, so we go through ids and look each one up.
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
    return client == _clients.end() ? std::nullopt : std::optional(client->second->line);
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

// Players speak at once. When it gets crowded, whoever has said least after a second makes room.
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
    if (IsNuisance(client, now) || !client.stream.Receive(datagram, now)) {
        _dropped++;
        return;
    }
    client.address.ownIp = from.ownIp;
    if (client.stranger) client.received += datagram.size();
}

void StreamServer::Turns::BeginFrame(double now) {
    _first = _again = 0;
    if (now < _servedUntil) return;
    _served.clear();
    _servedUntil = now + TurnMemory;
}

bool StreamServer::Turns::Take(const Address& from) {
    int& taken = _served.contains(from.ip) ? _again : _first;
    if (taken >= _most) return false;
    ++taken;
    _served.insert(from.ip);
    return true;
}

void StreamServer::Answer(const Address& from, const Handshake& question, double now) {
    auto period = uint64_t(now / CookiePeriod);
    if (question.kind == Handshake::Hello && _hellos.Take(from)) {
        Handshake cookie{Handshake::Cookie, question.key, CookieFor(from, question.key, period)};
        _socket->Send(from, cookie.Write().Written());
        return;
    }
    auto isOf = [&](uint64_t period) { return question.cookie == CookieFor(from, question.key, period); };
    bool isGood = question.kind == Handshake::Connect && (isOf(period) || isOf(period - 1));
    if (!isGood || !_connects.Take(from)) {
        _dropped++;
        return;
    }
    if (question.proof != 0) return Move(from, question, now);
    auto known = _byAddress.find(from);
    if (known == _byAddress.end() || known->second->key != question.key) return Accept(from, question, now);
    // Our first answer was lost, or the question was doubled on the way.
    known->second->welcome.cookie = question.cookie;
    _socket->Send(from, known->second->welcome.Write().Written());
}

uint64_t StreamServer::CookieFor(const Address& address, const Key256& key, uint64_t period) const {
    DatagramWriter text;
    text.Put(address.ip);
    text.Put(address.port);
    text.Put(key);
    text.Put(period);
    return KeyedHash(_cookieKey, text.Written());
}

void StreamServer::Accept(const Address& from, const Handshake& question, double now) {
    // Nobody can throw out a client by connecting in its name. If a client crashed and returns from the same
    // port, it waits until the old connection is given up.
    auto former = _byAddress.find(from);
    if (former != _byAddress.end() && _clients.contains(former->second->id)) return;
    if (_clients.size() >= MostClients || !FindRoomForStranger(from, now) || _stopped) return;

    KeyExchange own(_newKey());
    auto keys = LineKeys::Agree(own, question.key, own.PublicKey());
    if (!keys) return;
    Handshake welcome{Handshake::Welcome, own.PublicKey(), question.cookie, keys->proof};
    _socket->Send(from, welcome.Write().Written());

    int id = ++_lastId;
    ReliableStream stream(keys->toClient, keys->toServer, now, _timeout);
    auto client =
        std::make_unique<Client>(Client{id, from, question.key, welcome, keys->name, std::move(stream), now});
    _clients[id] = client.get();
    _byAddress[from] = std::move(client);
}

// A client that still answers hasn't moved: somebody else is repeating what it sent from an earlier address.
void StreamServer::Move(const Address& to, const Handshake& question, double now) {
    auto former = _byAddress.find(to);
    if (former != _byAddress.end() && former->second->stream.InTouch(now)) return;
    for (auto& [id, client] : _clients) {
        if (client->key != question.key || client->address == to || client->stream.InTouch(now)) continue;
        if (question.proof != ProofOfLine(client->line, question.cookie)) continue;
        auto moved = _byAddress.extract(client->address), other = _byAddress.extract(to);
        // A router can give two clients each other's ports. If the other is elsewhere, it will say so.
        if (!other.empty()) {
            other.key() = other.mapped()->address = client->address;
            _byAddress.insert(std::move(other));
        }
        moved.key() = client->address = to;
        _byAddress.insert(std::move(moved));
        return;
    }
}

void StreamServer::DeliverInbox(int connection) {
    auto client = _clients.find(connection);
    if (client == _clients.end() || !client->second->stream.Heard()) return;
    if (!std::exchange(client->second->reported, true)) {
        _owner.onServerConnected(connection, client->second->address.Host());
        if (!_clients.contains(connection)) return;
    }
    StreamInbox inbox = client->second->stream.TakeInbox();
    for (auto& message : inbox.messages) {
        if (!_clients.contains(connection)) return;
        _owner.onServerData(connection, inbox.Bytes(message), message.channel);
    }
}

void StreamServer::Flush(double now) {
    for (int id : Ids()) {
        auto client = _clients.find(id);
        if (client == _clients.end() || !client->second->reported) continue;
        ReliableStream& stream = client->second->stream;
        // It may be writing to an address of ours that is dead. It learns of another as soon as we write from there.
        if (stream.Silence(now) > 1.5) client->second->address.ownIp = 0;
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

// The client is remembered until its cookie expires: a late copy of its datagrams must not open a connection
// again, and it may not know yet that this one has ended.
void StreamServer::End(int connection, double now) {
    Client& client = *_clients.at(connection);
    client.forgetAt = now + 2 * CookiePeriod;
    _clients.erase(connection);
    if (!client.reported) return;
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
