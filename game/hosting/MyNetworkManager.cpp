#include "game/hosting/MyNetworkManager.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Scene.h"
#include "engine/objects/Time.h"
#include "engine/transport/Transport.h"
#include "game/day/GamePause.h"
#include "game/devtools/PlaytestReport.h"
#include "game/hosting/LanDiscovery.h"
#include "game/hosting/SteamLobby.h"
#include "game/hosting/transport/VessaSteamworks.h"
#include "game/notices/LoadingScreen.h"
#include "game/player/GameManager.h"
#include "game/save/SaveManager.h"
#include "game/save/SaveSlots.h"
#include "game/services/SteamManager.h"
#include "game/session/SessionOrder.h"
#include "game/session/SessionState.h"
#include "game/session/WorldSeed.h"
#include "game/settings/Settings.h"

COMPONENT_CLASS(MyNetworkManager) {
    FIELDS(simulateLatency, hostOnStart, _disconnectReasonDelay, _worldSyncTimeout);
    type.Requires<MultiInterfaceDiscovery>();
}

MyNetworkManager* MyNetworkManager::Instance() { return dynamic_cast<MyNetworkManager*>(InstanceOrNone()); }

void MyNetworkManager::Awake() {
    Super::Awake();
    if (Instance() != this) return;
    if (!authenticator) LogError("MyNetworkManager: no Authenticator assigned");
    steamTransport = gameObject.Get<VessaSteamworks>();
    GameManager::MenuWanted().Add(this, [this] { ReturnToMenu(); });
    Peer::QuitAsked().Add(this, [this](bool& agreed) { agreed &= AgreesToQuit(); });
    Scenes::Loaded().Add(this, [this](Scene& scene, Scenes::Mode mode) {
        LogSceneLoad(scene.name, mode == Scenes::Mode::Additive);
    });
}

void MyNetworkManager::Start() {
    if (hostOnStart) Host();
}

// Starting a session

void MyNetworkManager::SetTransport(std::string_view name) {
    if (name == "kcp") transport = simulateLatency && latencySimulation ? latencySimulation : kcpTransport;
    if (name == "steam") transport = steamTransport;
}

void MyNetworkManager::Host() {
    SteamLobby* lobby = SteamLobby::Instance();
    if (!lobby || !SteamManager::Initialized()) return StartLanHost();
    using Visibility = SteamLobby::LobbyVisibility;
    const Settings* settings = SettingsManager::Current();
    lobby->HostLobby(settings && settings->inviteOnlyLobby == 1 ? Visibility::InviteOnly
                     : settings && settings->publicLobby == 1   ? Visibility::Public
                                                                : Visibility::Friends);
}

void MyNetworkManager::StartOfflineHost() {
    SetTransport("kcp");
    listen = false;
    StartHost();
}

void MyNetworkManager::StartLanHost() {
    SetTransport("kcp");
    listen = true;
    if (!StartHost()) return;
    if (transport->ServerActive()) {
        gameObject.Get<MultiInterfaceDiscovery>()->AdvertiseServer();
        return;
    }
    // Nobody could join. No game is better than one that waits for friends in vain.
    StopHost();
    LoadingScreen::Current().ShowError("Error_PortInUse");
}

void MyNetworkManager::Join(const std::string& address) {
    SetTransport("kcp");
    StartClient(address);
}

bool MyNetworkManager::StartSteamHost() {
    SetTransport("steam");
    listen = true;
    if (!StartHost()) return false;
    if (transport->ServerActive()) return true;
    StopHost();
    return false;
}

void MyNetworkManager::JoinSteamHost(const std::string& steamId) {
    SetTransport("steam");
    StartClient(steamId);
}

bool MyNetworkManager::IsOfflineSession() {
    return NetworkServer::IsActive() && !NetworkServer::IsListening();
}

// The server

void MyNetworkManager::OnStartServer() { SessionState::Current().serverStopping = false; }

void MyNetworkManager::OnServerSceneLoaded() {
    SessionHook::Run(SessionStep::ServerReset);

    // The menu prepares the slot before it hosts. A host without the menu does it here.
    SaveSlots& slots = SaveSlots::Current();
    if (!slots.handoffDone) {
        slots.startNewGame = slots.PrepareSlot(slots.selectedSlot);
        LogWarning("[MyNetworkManager] hosted without menu handoff, prepared slot {} as {}",
                   slots.selectedSlot, slots.startNewGame ? "new game" : "continue");
    }
    slots.handoffDone = false;
    Season::ServerDecide();
    slots.ResolveWorldSeed(slots.selectedSlot, slots.startNewGame);
    PlaytestReport::BeginHost(slots.startNewGame);
    SessionHook::Run(SessionStep::ServerBegin);
    if (slots.startNewGame)
        SessionHook::Run(SessionStep::ServerNewWorld);
    else if (SaveManager* save = SaveManager::Instance())
        save->Load();
}

void MyNetworkManager::OnStopServer() {
    SessionState& state = SessionState::Current();
    state.serverStopping = true;
    state.kickedAddresses.Clear();
    state.crewAddresses.Clear();
    state.closedToNewPlayers = false;
    gameObject.Get<MultiInterfaceDiscovery>()->StopDiscovery();
    WorldSeed::Clear();
    Season::Clear();
    PlaytestReport::End(SessionEndReason());
    SessionHook::Run(SessionStep::ServerStop);
    SaveSlots::Current().Leave();
    GameMode::Set(GameModeKind::Story);
}

// The client

void MyNetworkManager::OnStartClient() {
    // The host knows all this first-hand, so its own client ignores these messages.
    NetworkClient::OnMessage<WorldSeedMessage>(
        [](const WorldSeedMessage& message) {
            if (!NetworkServer::IsActive()) WorldSeed::Set(message.value, message.legacy);
        },
        Hears::Everyone);
    NetworkClient::OnMessage<SeasonMessage>(
        [](const SeasonMessage& message) {
            if (!NetworkServer::IsActive()) Season::Set(message.holiday, message.oneDay);
        },
        Hears::Everyone);
    NetworkClient::OnMessage<DisconnectReasonMessage>(
        [](const DisconnectReasonMessage& message) {
            if (!NetworkServer::IsActive()) SetDisconnectReason(message.messageKey);
        },
        Hears::Everyone);
    SessionHook::Run(SessionStep::ClientStart);

    SetDisconnectReason("");
    if (!NetworkServer::IsActive()) PlaytestReport::BeginClient();
    ShowLoading();
}

// Once per session: a host that kept naming its scene would close the menu each time, so nobody could leave.
bool MyNetworkManager::MayPlayIn(const std::string& scene) const {
    return scene == onlineScene && !NetworkClient::IsReady();
}

void MyNetworkManager::OnStopClient() {
    GamePause::Resume();
    WorldSeed::Clear();
    Season::Clear();
    PlaytestReport::End(SessionEndReason());
    SessionHook::Run(SessionStep::ClientStop);
    if (!NetworkServer::IsActive()) GameMode::Set(GameModeKind::Story);
}

void MyNetworkManager::LogSceneLoad(const std::string& name, bool additive) {
    if (_returningToMenu)
        LogInfo("[MyNetworkManager] Scene '{}' loaded (t={:.1f}s after Exit)", name,
                Time::Unscaled() - _exitPressed);
    auto entry = std::find_if(_sceneLoadCounts.begin(), _sceneLoadCounts.end(),
                              [&](auto& e) { return e.first == name; });
    if (entry == _sceneLoadCounts.end()) entry = _sceneLoadCounts.insert(entry, {name, 0});
    int count = ++entry->second;
    const char* client = !NetworkClient::IsActive()     ? "off"
                         : NetworkClient::IsConnected() ? "connected"
                                                        : "connecting";
    std::string status =
        fmt::format("({}, t={:.1f}s, client={}, server={})", additive ? "Additive" : "Single",
                    Time::Unscaled(), client, NetworkServer::IsActive() ? "on" : "off");
    if (count == 1)
        LogInfo("[MyNetworkManager] Scene '{}' loaded {}", name, status);
    else
        LogWarning("[MyNetworkManager] Scene '{}' loaded again, load #{} {}", name, count, status);
}
