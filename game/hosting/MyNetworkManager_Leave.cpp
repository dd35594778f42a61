#include "game/hosting/MyNetworkManager.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Time.h"
#include "engine/transport/Transport.h"
#include "game/daycycle/GameEndController.h"
#include "game/devtools/PlaytestReport.h"
#include "game/hosting/SteamLobby.h"
#include "game/notices/LoadingScreen.h"
#include "game/player/PlayerController.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/session/SessionState.h"

#include <algorithm>

// Reasons

// Anything that isn't a key would be shown as it is, all over the screen, so a stranger's host could write anything
// there.
static bool IsErrorKey(const std::string& text) {
    constexpr size_t longest = 40;
    auto isLetter = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_'; };
    return text.starts_with("Error_") && text.size() <= longest && std::ranges::all_of(text, isLetter);
}

void MyNetworkManager::SetDisconnectReason(std::string messageKey) {
    SessionState::Current().disconnectReasonKey = IsErrorKey(messageKey) ? std::move(messageKey) : "";
}

void MyNetworkManager::DisconnectWithReason(Connection& client, std::string messageKey) {
    client.Send(DisconnectReasonMessage{std::move(messageKey)});
    client.Disconnect(_disconnectReasonDelay); // the reason must arrive first
}

const char* MyNetworkManager::SessionEndReason() const {
    if (_quitting) return "quit";
    if (_returningToMenu) return "menu";
    return SessionState::Current().disconnectReasonKey == "Error_HostLeft" ? "host_left" : "disconnect";
}

// Kicks and the closed session

bool MyNetworkManager::ClosedToNewPlayers() { return SessionState::Current().closedToNewPlayers; }

void MyNetworkManager::SetClosedToNewPlayers(bool closed) {
    if (!NetworkServer::IsActive()) return;
    SessionState::Current().closedToNewPlayers = closed;
    LogInfo("[MyNetworkManager] {} new players", closed ? "closed to" : "open to");
    if (SteamLobby* lobby = SteamLobby::Instance()) lobby->UpdateLobbyMemberLimit();
}

bool MyNetworkManager::WasKicked(const Connection& client) {
    return !client.address.empty() && SessionState::Current().kickedAddresses.Contains(client.address);
}

bool MyNetworkManager::IsStoryOverFor(const Connection& client) {
    if (GameEndController::Ending() != GameEnding::None) return true;
    return GameEndController::EndingUnderway() &&
           !SessionState::Current().crewAddresses.Contains(client.address);
}

void MyNetworkManager::ServerKick(PlayerController* player) {
    if (!NetworkServer::IsActive() || !player) return;
    Connection* client = player->Owner();
    if (!client || client->IsLocal()) return;
    // It may have another address now than when it joined.
    for (const std::string& address : {client->address, transport->ServerGetClientAddress(client->id)})
        if (!address.empty()) SessionState::Current().kickedAddresses.Add(address);
    LogInfo("[MyNetworkManager] host kicked '{}' (connection {})", player->steamName.Get(), client->id);
    DisconnectWithReason(*client, "Error_Kicked");
}

// Disconnects

static const char* WhyNotConnected() {
    switch (NetworkClient::Fault()) {
    case ClientFault::BadAddress: return "Error_BadAddress";
    case ClientFault::UnknownName: return "Error_UnknownName";
    case ClientFault::OnlyIpv6: return "Error_OnlyIpv6";
    default: return "Error_ConnectFailed";
    }
}

void MyNetworkManager::OnServerDisconnect(Connection& client) {
    // Items that the player held or owned stay in the world; their other objects are removed.
    if (!SessionState::Current().serverStopping && !client.IsLocal())
        NetworkItemSync::ServerReleaseAll(client);
    Super::OnServerDisconnect(client);
    if (!hostPlays && GameEndController::EndingUnderway()) StartRoutine(QuitUnlessSomebodyIsBack());
}

// Nobody else can join any more.
Routine MyNetworkManager::QuitUnlessSomebodyIsBack() {
    constexpr double Patience = 300;
    co_await NextFrame{}; // the client that is leaving is still listed
    auto isDeserted = [] { return std::ranges::all_of(NetworkServer::Connections(), &Connection::IsLocal); };
    if (isDeserted() && GameEndController::Ending() == GameEnding::None) co_await RealSeconds{Patience};
    if (!isDeserted()) co_return;
    LogInfo("[MyNetworkManager] The story is over, and everyone has left");
    QuitGame(0);
}

// Players who see the end of the story see all of it, even when the host has seen enough.
void MyNetworkManager::OnServerGone() {
    if (_loadRoutine.IsRunning() || !GameEndController::EndsAlone()) Super::OnServerGone();
}

void MyNetworkManager::OnClientDisconnect() {
    if (_returningToMenu) LogInfo("[MyNetworkManager] OnClientDisconnect (returning to menu)");
    bool wasLoading = _loadRoutine.IsRunning();
    _loadRoutine.Stop();
    bool isHost = NetworkServer::IsActive();
    if (wasLoading && !isHost)
        PlaytestReport::ConnectFailed();
    else
        PlaytestReport::End(SessionEndReason());

    std::string reason = std::exchange(SessionState::Current().disconnectReasonKey, "");
    SteamLobby* lobby = SteamLobby::Instance();
    if (lobby && lobby->currentLobbyID != 0) lobby->LeaveCurrentLobby();
    if (_returningToMenu || _quitting) return; // the screen stays as it is until the menu is ready
    if (isHost) return LoadingScreen::Current().Hide();
    if (reason.empty()) reason = wasLoading ? WhyNotConnected() : "Error_ConnectionLost";
    if (wasLoading) SteamLobby::NotifyConnectFailed(reason);
    LoadingScreen::Current().ShowError(reason);
}

// Back to the menu, and out

void MyNetworkManager::ReturnToMenu() {
    if (_returningToMenu) return;
    _returningToMenu = true;
    _exitPressed = Time::Unscaled();
    LogInfo("[MyNetworkManager] ReturnToMenu pressed (t=0.0s)");
    LoadingScreen::Current().Show("Loading_Leaving");
    if (NetworkServer::IsActive()) NetworkServer::SendToAll(DisconnectReasonMessage{"Error_HostLeft"});
    StartRoutine(LeaveForMenu());
}

Routine MyNetworkManager::LeaveForMenu() {
    co_await RealSeconds{0.4};
    bool host = NetworkServer::IsActive();
    LogInfo("[MyNetworkManager] Stopping {} (t={:.1f}s after Exit)", host ? "host" : "client",
            Time::Unscaled() - _exitPressed);
    if (host)
        StopHost();
    else
        StopClient();
    LogInfo("[MyNetworkManager] Stop returned (t={:.1f}s after Exit)", Time::Unscaled() - _exitPressed);
    co_await NextFrame{}; // the menu's scene loads in it
    LoadingScreen::Current().Hide();
    _returningToMenu = false;
}

void MyNetworkManager::OnDestroying() {
    _quitting = true; // the program is ending, so the session's end isn't an error
    Super::OnDestroying();
}

void MyNetworkManager::QuitGame(float fadeSeconds) {
    if (_quitting || _returningToMenu) return;
    _quitting = true;
    LogInfo("[MyNetworkManager] Quit to desktop pressed ({})", NetworkServer::IsActive() ? "host" : "client");
    if (NetworkServer::IsActive()) NetworkServer::SendToAll(DisconnectReasonMessage{"Error_HostLeft"});
    StartRoutine(Quit(Max(fadeSeconds, 0.4f)));
}

// Closing the window during a session first leaves it, so that the others are told why it ends.
bool MyNetworkManager::AgreesToQuit() {
    if (_returningToMenu || !(NetworkServer::IsActive() || NetworkClient::IsActive())) return true;
    QuitGame(0);
    return false;
}

Routine MyNetworkManager::Quit(float seconds) {
    co_await RealSeconds{seconds};
    offlineScene.clear(); // no menu is loaded on the way out
    if (NetworkServer::IsActive())
        StopHost();
    else
        StopClient();
    Peer::Current().RequestQuit();
}
