/*
 * Accepts links from lobby members and gives each a connection number once it is up. Notices pass
 * through OnLinkChanged: Answer decides on a request, Welcome registers the client when the link
 * connects, and End removes it and tells the transport. Messages are received, held and flushed
 * per client. Since callbacks can remove clients, loops work on copied ids and look each one up
 * again.
 */
#include "game/hosting/transport/NextServer.h"

#include "engine/base/Log.h"
#include "game/hosting/transport/NextCommon.h"
#include "game/hosting/transport/VessaSteamworks.h"

#include <algorithm>

// If the platform can't listen, _listens stays false and OnLinkChanged ignores every notice.
NextServer::NextServer(VessaSteamworks& transport, PlayersPlatform& steam, int maxConnections)
    : _transport(transport), _steam(steam), _maxConnections(maxConnections),
      _listens(steam.Listen(NextCommon::ConnectionOptions())) {}

// Notices can end connections while we iterate, so we go through ids and look each one up.
std::vector<int> NextServer::Ids() const {
    std::vector<int> ids;
    for (auto& [id, client] : _clients) ids.push_back(id);
    return ids;
}

int NextServer::FindLink(uint32_t link) const {
    for (auto& [id, client] : _clients)
        if (client.link == link) return id;
    // Ids start at 1, so 0 never names a client.
    return 0;
}

uint64_t NextServer::UserOf(int connection) const {
    auto client = _clients.find(connection);
    return client == _clients.end() ? 0 : client->second.user;
}

// Links

void NextServer::OnLinkChanged(const LinkChange& change) {
    // Also drops notices that arrive after Shutdown.
    if (!_listens) return;
    if (change.state == LinkState::Connecting) return Answer(change);
    if (change.state == LinkState::Connected) return Welcome(change);
    if (!NextCommon::HasEnded(change)) return;
    int id = FindLink(change.link);
    // A link can end before it was welcomed or after its client was removed; it still has to be
    // closed on this side.
    if (id == 0) return _steam.Close(change.link, NextCommon::OrdinaryEnd, "Graceful disconnect");
    NextCommon::LogAbnormalEnd("host", change);
    // Receives its last messages.
    while (TakeMessages(id)) continue;
    // If a handler of the last messages already removed the client, TakeMessages returns false and
    // this does nothing.
    End(id, "Graceful disconnect");
}

// Accepting only lets the link proceed; the user becomes a client in Welcome. With a limit of 3
// and clients A, B and C, a new request from C counts 2 others and is accepted, while one from D
// counts 3 and is refused.
void NextServer::Answer(const LinkChange& asking) {
    // A user who connects again has lost the old connection, which no longer holds a seat.
    auto others = std::count_if(_clients.begin(), _clients.end(),
                                [&](auto& client) { return client.second.user != asking.user; });
    if (!VessaSteamworks::IsInvited(asking.user)) {
        LogWarning("Connection from {}, who is not in the lobby. Rejecting.", asking.user);
        _steam.Close(asking.link, NextCommon::OrdinaryEnd, "Not in the lobby");
    } else if (others >= _maxConnections) {
        LogInfo("Incoming connection {} would exceed max connection count. Rejecting.", asking.user);
        _steam.Close(asking.link, NextCommon::OrdinaryEnd, "Max Connection Count");
    } else if (PlatformResult result = _steam.Accept(asking.link); result == PlatformResult::Ok) {
        LogInfo("Accepting connection {}", asking.user);
    } else {
        LogWarning("Connection {} could not be accepted: {}", asking.user, int(result));
    }
}

void NextServer::Welcome(const LinkChange& connected) {
    // Ends the old connection before the new one is added, so a user has one id at a time. The ids
    // are a copy because End erases from the map.
    for (int id : Ids())
        if (UserOf(id) == connected.user) End(id, "Connected anew");
    int id = ++_lastConnection;
    // Registered before the transport hears of it, so UserOf and Send work during Welcome.
    _clients.emplace(id, Client{connected.link, connected.user});
    _transport.Welcome(id, connected.user);
}

void NextServer::End(int connection, const char* text) {
    // Taken out of the map before the close and the callback, so a nested End for the same id
    // finds nothing and the end is reported once. The extracted node keeps the link for Close.
    auto client = _clients.extract(connection);
    if (client.empty()) return;
    _steam.Close(client.mapped().link, NextCommon::OrdinaryEnd, text);
    LogInfo("Client with ConnectionID {} disconnected.", connection);
    _transport.onServerDisconnected(connection);
}

void NextServer::Disconnect(int connection) { End(connection, "Disconnected by server"); }

void NextServer::Shutdown() {
    // Set first, so notices caused by the closing below are ignored.
    _listens = false;
    _steam.StopListening();
    // The map is emptied before the links close, and the transport gets no onServerDisconnected
    // for them.
    for (auto& [id, client] : std::exchange(_clients, {}))
        _steam.Close(client.link, NextCommon::OrdinaryEnd, "The host has left");
}

// Messages

void NextServer::ReceiveData() {
    // Each client gets one batch per call, so a busy one can't keep the others waiting.
    for (int id : Ids()) TakeMessages(id);
}

bool NextServer::TakeMessages(int connection) {
    auto client = _clients.find(connection);
    if (client == _clients.end()) return false;
    // The batch is a local copy, so it stays valid even if a handler removes the client.
    std::vector<std::vector<uint8_t>> messages =
        _steam.Receive(client->second.link, NextCommon::MAX_MESSAGES);
    for (const auto& message : messages) {
        auto received = NextCommon::ProcessMessage(message);
        // Looked up for each message: once a handler has ended the connection, the rest of the
        // batch is dropped.
        if (received && _clients.contains(connection))
            _transport.onServerData(connection, received->data, received->channel);
    }
    return !messages.empty();
}

void NextServer::Send(int connection, std::span<const uint8_t> data, int channel) {
    auto found = _clients.find(connection);
    if (found == _clients.end()) return; // it has ended, but the session doesn't know yet
    // This reference dies with the map entry, so it must not be used after End.
    Client& client = found->second;
    if (client.backlog.SendOrHold(_steam, client.link, data, channel) == PlatformResult::Ok) return;
    LogInfo("Connection to {} was lost.", connection);
    End(connection, "Graceful disconnect");
}

void NextServer::FlushData() {
    for (int id : Ids()) {
        auto found = _clients.find(id);
        // Ending an earlier client calls the transport, which may have removed this one too.
        if (found == _clients.end()) continue;
        Client& client = found->second;
        PlatformResult result = client.backlog.Drain(_steam, client.link);
        if (result == PlatformResult::Ok) {
            // Reached even if the buffer is still full, as Drain then returns Ok and keeps the
            // rest for later.
            _steam.Flush(client.link);
            continue;
        }
        LogInfo("Connection to {} was lost while sending held messages ({}).", id, int(result));
        End(id, "Graceful disconnect");
    }
}
