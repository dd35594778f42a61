#include "game/hosting/SteamLobby.h"

#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Scene.h"
#include "engine/objects/Time.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/notices/LoadingScreen.h"
#include "game/notices/Tips.h"
#include "game/player/GameManager.h"
#include "game/services/SteamManager.h"

#include <algorithm>

COMPONENT_CLASS(SteamLobby) {
    PRIVATE_FIELDS(lobbyDataTimeout, steamReplyTimeout, loadWarmup, publicDetailsInterval, roomCheckInterval,
                   connectingGrace);
}

namespace {
struct State {
    Ref<SteamLobby> instance;
    Event<const std::string&> connectFailed;
};
PeerLocal<State> s_state;

StartUp s_make(StartUp::HiddenObjects, "SteamLobby",
               [] { GameObject::Create("SteamLobby").Add<SteamLobby>(); });

// When a friend's game is joined from outside, the platform starts the game with "+connect_lobby" and an id.
uint64_t LobbyFromCommandLine() {
    const std::vector<std::string>& arguments = Peer::Current().options.arguments;
    for (size_t i = 0; i + 1 < arguments.size(); ++i)
        if (arguments[i] == "+connect_lobby")
            if (auto lobby = Parse<uint64_t>(arguments[i + 1])) return *lobby;
    return 0;
}

bool IsInSession() { return NetworkServer::IsActive() || NetworkClient::IsActive(); }
}

// Players who get no answer from the host can join again before the connection is known to be dead.
static bool IsLineSilent() {
    constexpr double silence = 2; // seconds
    return NetworkClient::IsConnected() && NetworkClient::Server().SilentFor() > silence;
}

SteamLobby* SteamLobby::Instance() { return s_state->instance.Get(); }

void SteamLobby::Awake() {
    if (s_state->instance) return SetEnabled(false);
    s_state->instance = this;
    gameObject.Persist();
    GameManager::SeatsChanged().Add(this, [this] { UpdateLobbyMemberLimit(); });
}

void SteamLobby::Start() {
    PlayersPlatform* steam = SteamManager::Platform();
    if (!steam) return;
    steam->lobbyCreated.Add(this,
                            [this](PlatformResult result, uint64_t lobby) { OnLobbyCreated(result, lobby); });
    steam->lobbyEntered.Add(this,
                            [this](uint64_t lobby, LobbyEntry response) { OnLobbyEntered(lobby, response); });
    steam->lobbyDataChanged.Add(this, [this](uint64_t lobby, uint64_t member, bool success) {
        OnLobbyDataUpdate(lobby, member, success);
    });
    steam->lobbyJoinRequested.Add(this, [this](uint64_t lobby) { OnGameLobbyJoinRequested(lobby); });
    Peer::Quits().Add(this, [this] { LeaveCurrentLobby(); });
    if (uint64_t lobby = LobbyFromCommandLine()) StartRoutine(JoinNextFrame(lobby));
}

bool SteamLobby::IsMember(uint64_t user) const {
    PlayersPlatform* steam = SteamManager::Platform();
    if (!steam || currentLobbyID == 0) return false;
    std::vector<uint64_t> members = steam->LobbyMembers(currentLobbyID);
    return std::find(members.begin(), members.end(), user) != members.end();
}

// Failing and leaving

Event<const std::string&>& SteamLobby::ConnectFailed() { return s_state->connectFailed; }

void SteamLobby::NotifyConnectFailed(const std::string& messageKey) { ConnectFailed().Raise(messageKey); }

void SteamLobby::FailConnect(const std::string& messageKey) {
    isConnecting = false;
    LoadingScreen::Current().ShowError(messageKey);
    NotifyConnectFailed(messageKey);
}

void SteamLobby::LeaveCurrentLobby() {
    StopRoutines();
    isConnecting = false;
    if (std::exchange(_awaitedReply, AwaitedReply::None) == AwaitedReply::LobbyEntered)
        _abandonedJoin = _joiningLobby;
    uint64_t lobby = std::exchange(currentLobbyID, 0);
    if (PlayersPlatform* steam = SteamManager::Platform(); steam && lobby != 0) steam->LeaveLobby(lobby);
    ClearLobbyPresence();
}

// Steam's answers

void SteamLobby::AwaitSteamReply(AwaitedReply reply) {
    _awaitedReply = reply;
    _replyTimeout.Stop();
    _replyTimeout = StartRoutine(ReplyTimeout(reply));
}

Routine SteamLobby::ReplyTimeout(AwaitedReply reply) {
    co_await RealSeconds{_steamReplyTimeout};
    if (_awaitedReply != reply) co_return;
    _awaitedReply = AwaitedReply::None;
    bool isJoin = reply == AwaitedReply::LobbyEntered;
    LogWarning("SteamLobby: no {} reply from Steam after {}s, giving up",
               isJoin ? "LobbyEntered" : "LobbyCreated", _steamReplyTimeout);
    if (isJoin) _abandonedJoin = _joiningLobby;
    FailConnect(isJoin ? "Error_JoinFailed" : "Error_HostFailed");
}

bool SteamLobby::TakeSteamReply(AwaitedReply reply) {
    if (_awaitedReply != reply) return false;
    _awaitedReply = AwaitedReply::None;
    _replyTimeout.Stop();
    return true;
}

Routine SteamLobby::StartAfterWarmup(std::function<void()> start) {
    LoadingScreen& screen = LoadingScreen::Current();
    if (!screen.IsVisible()) screen.Show("Loading_Connecting");
    co_await RealSeconds{_loadWarmup};
    isConnecting = false;
    start();
}

// Invitations

void SteamLobby::OnGameLobbyJoinRequested(uint64_t lobby) {
    if (isConnecting) return;
    if (!IsInSession()) return JoinLobby(lobby);
    if (lobby == currentLobbyID && !IsLineSilent()) return; // hosts must not leave their own game for it
    StartRoutine(LeaveGameFor(lobby));
}

// Only for a game that the player can get into, as a host who leaves ends the game for everyone. Players who return
// to the same game still have their seat there.
Routine SteamLobby::LeaveGameFor(uint64_t lobby) {
    co_await AskForData(lobby);
    const char* refusal = nullptr;
    if (_lobbyDataArrived && lobby != currentLobbyID)
        refusal = _lobbyDataSucceeded ? RefusalFor(lobby) : "Error_LobbyGone";
    if (refusal) {
        LogInfo("[SteamLobby] not leaving the game for lobby {}: {}", lobby, refusal);
        Tips::ShowUnremembered(refusal);
        co_return;
    }
    _pendingInviteLobby = lobby;
    MyNetworkManager::Instance()->ReturnToMenu();
}

void SteamLobby::Update() {
    bool isInMenu = !IsInSession() && Scenes::LoadProgress() == 1;
    if (_pendingInviteLobby != 0 && isInMenu)
        StartRoutine(JoinNextFrame(std::exchange(_pendingInviteLobby, 0)));
}

Routine SteamLobby::JoinNextFrame(uint64_t lobby) {
    co_await NextFrame{};
    JoinLobby(lobby);
}

void SteamLobby::OpenInviteDialog() {
    PlayersPlatform* steam = SteamManager::Platform();
    if (steam && currentLobbyID != 0) return steam->OpenInviteDialog(currentLobbyID);
    LogWarning("SteamLobby: invite dialog unavailable: {}", steam ? "not in a lobby" : "Steam not running");
}
