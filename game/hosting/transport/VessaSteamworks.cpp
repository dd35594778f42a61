/*
 * Passes transport calls to one client or one server object, built for either the newer or the
 * old-style connections, and hands platform notices to whichever exists. Both starts need Steam to
 * be running and refuse to run beside the other role. Each frame the early updates receive and the
 * late updates flush. A new connection comes in through Welcome and counts as a stranger until
 * ServerTrust strikes it off; one that stays a stranger for 15 seconds is disconnected.
 */
#include "game/hosting/transport/VessaSteamworks.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkManager.h"
#include "engine/objects/Time.h"
#include "game/hosting/SteamLobby.h"
#include "game/hosting/transport/LegacyClient.h"
#include "game/hosting/transport/LegacyServer.h"
#include "game/hosting/transport/NextClient.h"
#include "game/hosting/transport/NextServer.h"
#include "game/services/SteamManager.h"

#include <stdexcept>

COMPONENT_CLASS(VessaSteamworks) { FIELDS(Timeout, UseNextGenSteamNetworking, AllowSteamRelay, Channels); }

static constexpr const char* Scheme = "steam";

bool VessaSteamworks::Available() { return SteamManager::Initialized(); }

int VessaSteamworks::GetMaxPacketSize(int channel) {
    if (UseNextGenSteamNetworking) return LargestMessage - 1; // one byte is for the channel
    constexpr int largestUnreliable = 1200, largestReliable = 1 << 20;
    // The cast turns a negative channel into a huge number, so this one comparison catches both
    // ends. The answer is then the smaller limit.
    if (size_t(channel) >= Channels.size()) {
        LogError("Channel Id exceeded configured channels! Please configure more channels.");
        return largestUnreliable;
    }
    PacketKind kind = Channels[size_t(channel)];
    // With the default Channels, channel 0 is reliable and allows 1 << 20 = 1048576 bytes, while
    // channel 1 allows 1200.
    bool isReliable = kind == PacketKind::Reliable || kind == PacketKind::ReliableWithBuffering;
    return isReliable ? largestReliable : largestUnreliable;
}

bool VessaSteamworks::IsInvited(uint64_t user) {
    SteamLobby* lobby = SteamLobby::Instance();
    return lobby && lobby->IsMember(user);
}

// Links end with the platform, and so do its notices.
void VessaSteamworks::HearPlatform(PlayersPlatform& steam) {
    steam.WarmUpRoutes();
    steam.AllowPacketRelay(AllowSteamRelay);
    // The two calls above run at every start, so a changed AllowSteamRelay is passed on at the
    // next one. The listeners below are added at the first start only, and look up the current
    // client and server whenever a notice comes.
    if (std::exchange(_hearsPlatform, true)) return;
    steam.linkChanged.Add(this, [this](const LinkChange& change) {
        if (auto client = _client) client->OnLinkChanged(change);
        if (auto server = _server) server->OnLinkChanged(change);
    });
    steam.packetsRequested.Add(this, [this](uint64_t user) {
        if (auto client = _client) client->OnPacketsRequested(user);
        if (auto server = _server) server->OnPacketsRequested(user);
    });
    steam.packetsFailed.Add(this, [this](uint64_t user, int error) {
        static constexpr const char* reasons[] = {
            "Unknown error.", "The target user is not running the same game.",
            "The local user doesn't own the app that is running.", "Target user isn't connected to Steam.",
            "The connection timed out because the target user didn't respond."};
        // Codes outside 1 to 4 use entry 0, which keeps the index inside the table: 4 gives the
        // timeout text, 7 gives "Unknown error."
        LogError("Connection failed: {}", reasons[error >= 1 && error <= 4 ? error : 0]);
        if (auto client = _client) client->OnPacketsFailed(user);
        if (auto server = _server) server->OnPacketsFailed(user);
    });
}

// The client

void VessaSteamworks::ClientConnect(const Uri& uri) {
    if (uri.scheme != Scheme) {
        throw std::invalid_argument(
            fmt::format("Invalid url {}, use {}://SteamID instead", uri.Text(), Scheme));
    }
    ClientConnect(uri.host);
}

void VessaSteamworks::ClientConnect(const std::string& address) {
    PlayersPlatform* steam = SteamManager::Platform();
    if (!steam) return RefuseConnect("Steam does not run. Client could not be started.");
    if (_server) return LogError("Transport already running as server!");
    // A client whose Error is set doesn't block a new attempt; it is simply replaced below. The
    // two refusals here only log, and whatever is running carries on.
    if (_client && !_client->Error) return LogError("Client already running!");
    HearPlatform(*steam);
    LogInfo("Starting client [{}], target address {}.",
            UseNextGenSteamNetworking ? "SteamSockets" : "DEPRECATED SteamNetworking", address);
    std::shared_ptr<IClient> client;
    if (UseNextGenSteamNetworking)
        client = std::make_shared<NextClient>(*this, *steam);
    else
        client = std::make_shared<LegacyClient>(*this, *steam);
    // Stored before Connect, so that notices and ClientConnected find this client while it is
    // still connecting. The local pointer keeps it alive if Connect leads to ClientDisconnect.
    _client = client;
    client->Connect(address);
}

// No client exists at this point, so the error and the disconnect are reported from here. Whoever
// waits for an outcome still gets one.
void VessaSteamworks::RefuseConnect(const std::string& reason) {
    onClientError(ClientFault::Other, reason);
    onClientDisconnected();
}

bool VessaSteamworks::ClientConnected() { return _client && _client->Connected; }

void VessaSteamworks::ClientSend(Bytes message, int channel) {
    if (auto client = _client) client->Send(message, channel);
}

void VessaSteamworks::ClientDisconnect() {
    // The member is emptied before Disconnect runs, so a nested call from a callback finds nothing
    // left to end.
    if (auto client = std::exchange(_client, nullptr)) client->Disconnect();
}

void VessaSteamworks::ClientEarlyUpdate() {
    if (auto client = _client; client && IsActive()) client->ReceiveData();
}

void VessaSteamworks::ClientLateUpdate() {
    if (auto client = _client; client && IsActive()) client->FlushData();
}

// The server

void VessaSteamworks::ServerStart() {
    PlayersPlatform* steam = SteamManager::Platform();
    if (!steam) return onServerError(0, "Steam does not run");
    // Even a client that has failed blocks the server, unlike in ClientConnect. ClientDisconnect
    // has to come first.
    if (_client) return LogError("Transport already running as client!");
    if (_server) return LogError("Server already started!");
    HearPlatform(*steam);
    LogInfo("Starting server [{}].",
            UseNextGenSteamNetworking ? "SteamSockets" : "DEPRECATED SteamNetworking");
    int most = NetworkManager::Instance().maxConnections;
    std::shared_ptr<IServer> server;
    if (UseNextGenSteamNetworking)
        server = std::make_shared<NextServer>(*this, *steam, most);
    else
        server = std::make_shared<LegacyServer>(*this, *steam, most);
    // A server that can't listen is never stored, so ServerActive stays false and a later
    // ServerStart can try again.
    if (server->IsListening())
        _server = server;
    else
        onServerError(0, "Steam does not let this computer listen for players");
}

Uri VessaSteamworks::ServerUri() {
    PlayersPlatform* steam = SteamManager::Platform();
    return {Scheme, std::to_string(steam ? steam->User() : 0)};
}

void VessaSteamworks::ServerSend(int connection, Bytes message, int channel) {
    if (auto server = _server) server->Send(connection, message, channel);
}

void VessaSteamworks::ServerDisconnect(int connection) {
    if (auto server = _server) server->Disconnect(connection);
}

std::string VessaSteamworks::ServerGetClientAddress(int connection) {
    uint64_t user = _server ? _server->UserOf(connection) : 0;
    // User 0 stands for nobody, so an unknown connection or a stopped server gives an empty text
    // and not "0".
    return user != 0 ? std::to_string(user) : "";
}

void VessaSteamworks::Welcome(int connection, uint64_t user) {
    LogInfo("Client with SteamID {} connected. Assigning connection id {}", user, connection);
    // Noted before the callback, because the session may call ServerTrust from inside it. The
    // other way round, the entry would be added after the trust and the connection would end 15
    // seconds later.
    _strangers[connection] = Time::Unscaled();
    onServerConnected(connection, std::to_string(user));
}

// A client that says nothing would hold a seat for ever, and the host could neither see nor kick it.
void VessaSteamworks::EndSilentStrangers() {
    constexpr double patience = 15; // seconds
    // Loops over a copy, since the body erases entries and ServerDisconnect can run callbacks that
    // change the map too. A connection noted at second 100 is ended in the first late update from
    // second 115 on.
    for (auto [connection, since] : std::map(_strangers)) {
        if (Time::Unscaled() - since < patience) continue;
        _strangers.erase(connection);
        ServerDisconnect(connection);
    }
}

void VessaSteamworks::ServerStop() {
    // Entries left behind would count against connections of the next server that have the same
    // numbers.
    _strangers.clear();
    if (auto server = std::exchange(_server, nullptr)) server->Shutdown();
}

void VessaSteamworks::ServerEarlyUpdate() {
    if (auto server = _server; server && IsActive()) server->ReceiveData();
}

void VessaSteamworks::ServerLateUpdate() {
    EndSilentStrangers(); // after the session has handled this frame's messages
    if (auto server = _server; server && IsActive()) server->FlushData();
}

void VessaSteamworks::Shutdown() {
    ClientDisconnect();
    ServerStop();
}

void VessaSteamworks::OnDestroy() {
    // Has to come before Shutdown, since ending the client there can still call it.
    onClientDisconnected = [] {}; // the listener may be gone
    Shutdown();
}
