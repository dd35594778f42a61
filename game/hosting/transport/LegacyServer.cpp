/*
 * Gives each user who sends CONNECT a numbered connection and translates between the transport's
 * numbers and the platform's users. Control bytes open and close connections, while data is passed
 * on under the sender's number. Every removal except Shutdown goes through End, which tells the
 * transport.
 */
#include "game/hosting/transport/LegacyServer.h"

#include "engine/base/Log.h"
#include "game/hosting/transport/VessaSteamworks.h"

uint64_t LegacyServer::UserOf(int connection) const {
    auto found = _users.find(connection);
    return found == _users.end() ? 0 : found->second;
}

int LegacyServer::FindUser(uint64_t user) const {
    for (auto& [id, known] : _users)
        if (known == user) return id;
    // Ids start at 1, so 0 is free to mean nobody.
    return 0;
}

void LegacyServer::OnPacketsRequested(uint64_t user) {
    // Connect checks this again, as packets may have been accepted well before the user asks for a
    // connection.
    if (VessaSteamworks::IsInvited(user))
        _steam.AcceptPackets(user);
    else
        LogWarning("Packets from {}, who is not in the lobby. Rejecting.", user);
}

void LegacyServer::OnReceiveInternalData(uint8_t message, uint64_t from) {
    if (message == CONNECT) return Connect(from);
    if (message != DISCONNECT || FindUser(from) == 0) return;
    // The user must still be in the map here, or the last data would count as coming from a
    // stranger.
    ReceiveChannels();
    // Looked up again because handling that data may already have ended the connection; End
    // ignores 0.
    End(FindUser(from));
}

void LegacyServer::Connect(uint64_t user) {
    // This also frees the seat before the count: with a limit of 3 and three users, one who
    // returns leaves 2 and is let in.
    End(FindUser(user)); // a user who connects again has lost the old connection
    if (!VessaSteamworks::IsInvited(user) || int(_users.size()) >= _maxConnections)
        return SendInternal(user, DISCONNECT);
    SendInternal(user, ACCEPT_CONNECT);
    int id = ++_lastConnection;
    // Stored before Welcome, so UserOf and Send already work for the new id.
    _users[id] = user;
    _transport.Welcome(id, user);
}

void LegacyServer::End(int connection) {
    if (_users.erase(connection) == 0) return;
    LogInfo("Client with ConnectionID {} disconnected.", connection);
    _transport.onServerDisconnected(connection);
}

void LegacyServer::Disconnect(int connection) {
    uint64_t user = UserOf(connection);
    if (user == 0) return;
    SendInternal(user, DISCONNECT);
    End(connection);
}

void LegacyServer::Shutdown() {
    // The map is emptied first, and the transport gets no onServerDisconnected for these clients.
    for (auto& [id, user] : std::exchange(_users, {})) {
        SendInternal(user, DISCONNECT);
        WaitForClose(user);
    }
}

void LegacyServer::Send(int connection, std::span<const uint8_t> data, int channel) {
    if (uint64_t user = UserOf(connection)) SendData(user, data, channel);
}

void LegacyServer::OnReceiveData(std::span<const uint8_t> data, uint64_t from, int channel) {
    if (int id = FindUser(from)) return _transport.onServerData(id, data, channel);
    LogWarning("Data received from steam client thats not known {}", from);
    _steam.ClosePackets(from);
}
