#include "engine/transport/StreamTransport.h"

#include "engine/base/Log.h"
#include "engine/transport/StreamClient.h"
#include "engine/transport/StreamServer.h"

#include <algorithm>
#include <arpa/inet.h>
#include <stdexcept>
#include <utility>

StreamTransport::StreamTransport(std::string scheme, std::function<double()> clock,
                                 std::function<Key256()> newKey)
    : _scheme(std::move(scheme)), _clock(std::move(clock)), _newKey(std::move(newKey)) {}

StreamTransport::~StreamTransport() {
    onClientDisconnected = [] {}; // whoever listened may be gone
    Shutdown();
}

int StreamTransport::GetMaxPacketSize(int channel) {
    return int(channel == Reliable ? ReliableStream::LargestReliable : ReliableStream::LargestUnreliable);
}

// Client

// Websites that tell hosts their address may say 2001:db8::5. Some players write it as [2001:db8::5]:7777.
static bool IsIpv6(std::string_view address) {
    std::string host(address.substr(address.starts_with('[')));
    host.resize(std::min(host.size(), host.find_first_of("]/%")));
    in6_addr parsed;
    return inet_pton(AF_INET6, host.c_str(), &parsed) == 1;
}

void StreamTransport::ClientConnect(const std::string& address) {
    // "192.168.1.5", or "192.168.1.5:7778" for a server on another port than the usual one.
    if (auto uri = Uri::Parse(_scheme + "://" + address)) return ClientConnect(*uri);
    RefuseConnect(IsIpv6(address) ? ClientFault::OnlyIpv6 : ClientFault::BadAddress,
                  fmt::format("'{}' isn't an address like 192.168.1.5 or 192.168.1.5:7778", address));
}

void StreamTransport::ClientConnect(const Uri& uri) {
    if (uri.scheme != _scheme) {
        throw std::invalid_argument(
            fmt::format("Invalid url {}, use {}://host:port instead", uri.Text(), _scheme));
    }
    Connect(uri.host, uri.port ? uri.port : port);
}

void StreamTransport::Connect(const std::string& host, int toPort) {
    if (_client && !_client->Ended()) {
        LogError("[Transport] Already connected or connecting; disconnect first");
        return;
    }
    ClientFault fault = ClientFault::UnknownName;
    auto ip = Resolve(host, fault);
    if (!ip) return RefuseConnect(fault, fmt::format("'{}' has no IPv4 address", host));
    std::string error;
    auto socket = OpenSocket(0, error);
    if (!socket) return RefuseConnect(ClientFault::Other, error);
    _client = std::make_shared<StreamClient>(*this, std::move(socket), Address{*ip, uint16_t(toPort)},
                                             _newKey(), _clock(), connectTimeout, timeout);
}

void StreamTransport::RefuseConnect(ClientFault fault, const std::string& reason) {
    onClientError(fault, reason);
    onClientDisconnected();
}

bool StreamTransport::ClientConnected() { return _client && _client->Connected() && !_client->Ended(); }

void StreamTransport::ClientSend(Bytes message, int channel) {
    if (_client) _client->Send(message, channel);
}

void StreamTransport::ClientDisconnect() {
    if (auto client = std::exchange(_client, nullptr)) client->Disconnect(_clock());
}

std::optional<Digest> StreamTransport::ClientLine() {
    return ClientConnected() ? std::optional(_client->Line()) : std::nullopt;
}

void StreamTransport::ClientEarlyUpdate() {
    if (auto client = _client) client->Receive(_clock());
}

void StreamTransport::ClientLateUpdate() {
    if (auto client = _client) client->Flush(_clock());
}

// Server

void StreamTransport::ServerStart() {
    if (_server) {
        LogError("[Transport] The server is already running");
        return;
    }
    std::string error;
    auto socket = OpenSocket(port, error);
    if (!socket) {
        LogError("[Transport] The server can't start: {}", error);
        onServerError(0, error);
        return;
    }
    _server = std::make_shared<StreamServer>(*this, std::move(socket), _newKey, timeout);
}

Uri StreamTransport::ServerUri() { return {_scheme, OwnHost(), _server ? _server->Port() : port}; }

int StreamTransport::ServerPort() const { return _server ? _server->Port() : 0; }

void StreamTransport::ServerSend(int connection, Bytes message, int channel) {
    if (_server) _server->Send(connection, message, channel);
}

void StreamTransport::ServerDisconnect(int connection) {
    if (auto server = _server) server->Disconnect(connection, _clock());
}

void StreamTransport::ServerTrust(int connection) {
    if (_server) _server->Trust(connection);
}

std::string StreamTransport::ServerGetClientAddress(int connection) {
    return _server ? _server->ClientAddress(connection) : "";
}

std::optional<Digest> StreamTransport::ServerLine(int connection) {
    return _server ? _server->Line(connection) : std::nullopt;
}

void StreamTransport::ServerStop() {
    if (auto server = std::exchange(_server, nullptr)) server->Stop(_clock());
}

void StreamTransport::ServerEarlyUpdate() {
    if (auto server = _server) server->Receive(_clock());
}

void StreamTransport::ServerLateUpdate() {
    if (auto server = _server) server->Flush(_clock());
}

void StreamTransport::Shutdown() {
    ClientDisconnect();
    ServerStop();
}

int StreamTransport::Dropped() const {
    return (_client ? _client->Dropped() : 0) + (_server ? _server->Dropped() : 0);
}

size_t StreamTransport::ServerRemembers() const { return _server ? _server->Remembered() : 0; }
