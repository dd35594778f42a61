#include "game/hosting/LanDiscovery.h"

#include "engine/base/Log.h"
#include "engine/data/Preferences.h"
#include "engine/data/Wire.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkClient.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Routine.h"
#include "engine/objects/Time.h"
#include "engine/transport/LocalNetwork.h"
#include "engine/transport/Transport.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/notices/LoadingScreen.h"
#include "game/settings/DebugConsole.h"

#include <algorithm>

COMPONENT_CLASS(MultiInterfaceDiscovery) { FIELDS(_listenPort, _interval, _handshake); }
COMPONENT_CLASS(LANDiscovery) { type.Requires<MultiInterfaceDiscovery>(); }

// A single program can send any number of datagrams and report any number of games. Neither must hold up the others.
static constexpr int MostDatagramsInAFrame = 50;
static constexpr size_t MostGames = 50;

static constexpr const char* LastAddress = "LastJoinedAddress"; // among the preferences

// Asking and answering

std::string MultiInterfaceDiscovery::Response::Address() const {
    return uri.port == 0 ? uri.host : fmt::format("{}:{}", uri.host, uri.port);
}

void MultiInterfaceDiscovery::Awake() {
    Random& random = Dice();
    _serverId = int64_t(uint64_t(random.Bits()) << 32 | random.Bits());
}

void MultiInterfaceDiscovery::StartDiscovery() {
    StopDiscovery();
    std::string error;
    if (!_client.Open(0, error)) LogWarning("[Discovery] {}", error);
    _nextRequest = 0;
}

void MultiInterfaceDiscovery::AdvertiseServer() {
    StopDiscovery();
    std::string error;
    if (!_server.Open(_listenPort, error))
        LogWarning("[Discovery] other players won't find this game: {}", error);
}

void MultiInterfaceDiscovery::StopDiscovery() {
    _client.Close();
    _server.Close();
}

void MultiInterfaceDiscovery::Update() {
    if (IsAdvertising()) AnswerRequests();
    if (!IsSearching()) return;
    if (Time::Unscaled() >= _nextRequest) {
        _nextRequest = Time::Unscaled() + double(_interval);
        BroadcastDiscoveryRequest();
    }
    ReadResponses();
}

std::vector<std::string> MultiInterfaceDiscovery::Destinations() const {
    std::vector<std::string> destinations;
    if (!broadcastAddress.empty()) destinations.push_back(broadcastAddress);
    for (const NetworkInterface& interface : NetworkInterfaces()) {
        if (!interface.isUp || interface.isLoopback) continue;
        for (const InterfaceAddress& address : interface.addresses)
            if (std::string broadcast = address.Broadcast();
                std::count(destinations.begin(), destinations.end(), broadcast) == 0)
                destinations.push_back(broadcast);
    }
    if (destinations.empty()) destinations.push_back("255.255.255.255");
    return destinations;
}

void MultiInterfaceDiscovery::BroadcastDiscoveryRequest() {
    WireWriter request;
    request.Fixed64(uint64_t(_handshake));
    for (const std::string& address : Destinations()) {
        std::string error = _client.Send(address, _listenPort, request.bytes);
        if (error.empty())
            DebugConsole::Print(fmt::format("[Discovery] Sent broadcast to {}:{}", address, _listenPort));
        else
            DebugConsole::Print(fmt::format("[Discovery] Broadcast to {} failed: {}", address, error));
    }
    // A firewall here may keep out what answers a broadcast, but lets in what answers a question to one computer.
    for (const std::string& address : Neighbours()) _client.Send(address, _listenPort, request.bytes);
}

void MultiInterfaceDiscovery::AnswerRequests() {
    Transport* transport = NetworkManager::Instance().transport;
    for (int i = 0; i < MostDatagramsInAFrame; ++i) {
        auto request = _server.Receive();
        if (!request) return;
        WireReader reader(request->bytes);
        if (!transport || reader.Remaining() != 8 || int64_t(reader.Fixed64()) != _handshake) continue;
        WireWriter response;
        response.Fixed64(uint64_t(_handshake));
        response.Text(transport->ServerUri().Text());
        response.VarInt(_serverId);
        _server.Send(request->address, request->port, response.bytes);
    }
}

void MultiInterfaceDiscovery::ReadResponses() {
    for (int i = 0; i < MostDatagramsInAFrame; ++i) {
        auto datagram = _client.Receive();
        if (!datagram) return;
        try {
            WireReader reader(datagram->bytes);
            if (int64_t(reader.Fixed64()) != _handshake) continue;
            std::optional<Uri> uri = Uri::Parse(reader.Text());
            if (!uri) continue;
            uri->host = datagram->address; // hosts don't send their own name
            OnServerFound.Raise({reader.VarInt(), *uri});
        } catch (const WireError&) {
            // From a stranger.
        }
    }
}

// The list of games

// The first network's address; can be empty. The computer's name isn't resolved, because on Debian it leads to the
// computer itself, and elsewhere the answer can take many seconds.
static std::string LocalAddress() {
    for (const NetworkInterface& interface : NetworkInterfaces())
        if (interface.isUp && !interface.isLoopback && !interface.addresses.empty())
            return interface.addresses[0].address;
    return "";
}

std::string LANDiscovery::GetBroadcastAddress() {
    std::string address = LocalAddress();
    size_t dot = address.rfind('.');
    return dot == address.npos ? "255.255.255.255" : address.substr(0, dot) + ".255";
}

void LANDiscovery::Awake() {
    _networkDiscovery = gameObject.Get<MultiInterfaceDiscovery>();
    _networkDiscovery->OnServerFound.Add(this, [this](const Response& response) { Found(response); });
    _networkDiscovery->broadcastAddress = GetBroadcastAddress();
}

void LANDiscovery::Remember(const std::string& address) {
    Preferences& preferences = Peer::Current().GetPreferences();
    preferences.Set(LastAddress, address);
    preferences.Flush();
}

void LANDiscovery::StartSearching() {
    LogInfo("LAN search start");
    DiscoveredServers.clear();
    auto list = [&](const std::string& address, bool wasJoined) {
        if (auto uri = Uri::Parse("kcp://" + address))
            DiscoveredServers.push_back({.uri = *uri, .wasJoined = wasJoined});
    };
    const std::string* last = Peer::Current().GetPreferences().Find(LastAddress);
    if (!last || *last != _tried) list(_tried, false);
    if (last) list(*last, true);
    _networkDiscovery->StartDiscovery();
    OnServersUpdated.Raise();
}

void LANDiscovery::StopSearching() {
    if (_networkDiscovery->IsSearching()) _networkDiscovery->StopDiscovery(); // a host keeps answering
}

void LANDiscovery::Found(const Response& response) {
    auto known = std::find_if(DiscoveredServers.begin(), DiscoveredServers.end(),
                              [&](const Response& server) { return server.serverId == response.serverId; });
    if (known != DiscoveredServers.end())
        *known = response;
    else if (DiscoveredServers.size() < MostGames)
        DiscoveredServers.push_back(response);
    else
        return;
    LogInfo("Found server {} at {}", response.serverId, response.uri.Text());
    OnServersUpdated.Raise();
}

void LANDiscovery::JoinLAN(Response server) {
    if (_isConnecting) return;
    _isConnecting = true;
    StartRoutine(Join(std::move(server)));
}

void LANDiscovery::JoinAddress(std::string address) {
    _tried = address;
    MyNetworkManager::Instance()->Join(address);
    StartRoutine(RememberOnceInGame(std::move(address)));
}

void LANDiscovery::JoinFirst() { StartRoutine(FindAndJoin()); }

void LANDiscovery::HostLAN() {
    if (_isConnecting) return;
    _isConnecting = true;
    StartRoutine(Host());
}

Routine LANDiscovery::FindAndJoin() {
    constexpr double Patience = 60; // seconds
    LoadingScreen& screen = LoadingScreen::Current();
    screen.Show("Loading_Searching");
    StartSearching();
    auto first = [this] { return std::ranges::find_if(DiscoveredServers, &Response::HasAnswered); };
    for (double end = Time::Unscaled() + Patience; first() == DiscoveredServers.end();) {
        co_await NextFrame{};
        bool leaves = LoadingScreen::AsksToLeave();
        if (!leaves && Time::Unscaled() < end) continue;
        StopSearching();
        leaves ? screen.Hide() : screen.ShowError("Error_NoGameFound");
        NetworkManager::Instance().LoadOfflineScene();
        co_return;
    }
    JoinLAN(*first());
}

// Players who lose the connection find the address in the menu.
Routine LANDiscovery::RememberOnceInGame(std::string address) {
    co_await Until{[] { return NetworkClient::LocalPlayer() || !NetworkClient::IsActive(); }};
    if (NetworkClient::LocalPlayer()) Remember(address);
}

Routine LANDiscovery::Join(Response server) {
    _networkDiscovery->StopDiscovery();
    LogInfo("Joining server at {}:{}", server.uri.host, server.uri.port);
    co_await Seconds{1};
    if (server.HasAnswered())
        MyNetworkManager::Instance()->Join(server.Address());
    else
        JoinAddress(server.Address());
    _isConnecting = false;
}

Routine LANDiscovery::Host() {
    _networkDiscovery->StopDiscovery();
    co_await Seconds{1};
    MyNetworkManager::Instance()->StartLanHost();
    if (_networkDiscovery->IsAdvertising())
        LogInfo("Advertising server on {}", _networkDiscovery->broadcastAddress);
    _isConnecting = false;
}
