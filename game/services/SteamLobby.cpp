/*
 * Creates one lobby object for each peer, reports failed attempts, and tells how old a lobby's
 * last sign of life is. The start hook makes the object, Awake enters it in the peer's state, and
 * Instance finds it there. FailConnect brings a failure both to the loading screen and to the
 * listeners of ConnectFailed.
 */
#include "game/services/SteamLobby.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/hud/LoadingScreen.h"
#include "game/services/SteamManager.h"

#include <charconv>

COMPONENT_CLASS(SteamLobby) {}

namespace {
struct State {
    Ref<SteamLobby> instance;
    Event<const std::string&> connectFailed;
};
PeerLocal<State> s_state;

StartUp s_make(StartUp::HiddenObjects, "SteamLobby",
               [] { GameObject::Create("SteamLobby").Add<SteamLobby>(); });
}

SteamLobby* SteamLobby::Instance() { return s_state->instance.Get(); }

void SteamLobby::Awake() {
    // A second object only disables itself; the first stays the instance.
    if (s_state->instance) return SetEnabled(false);
    s_state->instance = this;
    gameObject.Persist();
}

Event<const std::string&>& SteamLobby::ConnectFailed() { return s_state->connectFailed; }

void SteamLobby::NotifyConnectFailed(const std::string& messageKey) { ConnectFailed().Raise(messageKey); }

void SteamLobby::FailConnect(const std::string& messageKey) {
    // Cleared before the event, so that a listener already sees the attempt as over.
    isConnecting = false;
    LoadingScreen::Current().ShowError(messageKey);
    NotifyConnectFailed(messageKey);
}

int64_t SteamLobby::HeartbeatAge(uint64_t lobby) {
    PlayersPlatform* steam = SteamManager::Platform();
    if (!steam) return -1;
    std::string alive = steam->LobbyData(lobby, "alive");
    int64_t last = 0;
    auto [end, error] = std::from_chars(alive.data(), alive.data() + alive.size(), last);
    // The whole text must be a number: an empty one or "12x" counts as no heartbeat.
    if (error != std::errc() || end != alive.data() + alive.size()) return -1;
    // At server time 1000, a heartbeat of 940 is 60 seconds old. One from the future counts as 0,
    // so that -1 keeps its meaning.
    return std::max<int64_t>(0, steam->ServerTime() - last);
}

void SteamLobby::HostLobby(LobbyVisibility) {
    NOT_BUILT("lobbies");
    FailConnect("Error_SteamOffline");
}
void SteamLobby::HostOffline() {
    NOT_BUILT("lobbies");
    FailConnect("Error_HostFailed");
}
void SteamLobby::JoinLobby(uint64_t) {
    NOT_BUILT("lobbies");
    FailConnect("Error_SteamOffline");
}
void SteamLobby::LeaveCurrentLobby() { currentLobbyID = 0; }
void SteamLobby::OpenInviteDialog() { NOT_BUILT("lobbies"); }
void SteamLobby::UpdateLobbyMemberLimit() {}
void SteamLobby::SetLobbyType(const std::string&) { NOT_BUILT("lobbies"); }
