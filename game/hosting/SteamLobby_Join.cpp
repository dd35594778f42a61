/*
 * Brings a player from a lobby's id to a connection with its host. The lobby's data is fetched
 * first, so that a hopeless attempt is refused before entering; then Steam is asked to let the
 * player in, and what the lobby says about its host is checked from the inside. Steam's answers
 * arrive as callbacks, matched to the attempt by _awaitingDataFor and _joiningLobby. Each refusal
 * ends in FailConnect, after leaving the lobby if it had been entered.
 */
#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Time.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/hosting/SteamLobby.h"
#include "game/notices/LoadingScreen.h"
#include "game/services/SteamManager.h"
#include "game/session/Version.h"

// The lobby's data

void SteamLobby::JoinLobby(uint64_t lobby) {
    if (isConnecting) return;
    if (!SteamManager::Initialized()) return FailConnect("Error_SteamOffline");
    LoadingScreen::Current().Show("Loading_Connecting");
    isConnecting = true;
    StartRoutine(JoinWhenDataIsKnown(lobby));
}

// The result is left in _lobbyDataArrived and _lobbyDataSucceeded. If the request can't even be
// made, it returns at once with both false, which the caller treats like a timeout.
Routine SteamLobby::AskForData(uint64_t lobby) {
    _lobbyDataArrived = _lobbyDataSucceeded = false;
    _awaitingDataFor = lobby;
    if (SteamManager::Platform()->FetchLobbyData(lobby)) {
        double end = Time::Unscaled() + double(_lobbyDataTimeout);
        co_await Until{[this, end] { return _lobbyDataArrived || Time::Unscaled() >= end; }};
    }
    _awaitingDataFor = 0;
}

Routine SteamLobby::JoinWhenDataIsKnown(uint64_t lobby) {
    co_await AskForData(lobby);
    // Steam can have gone away during the wait, and both RefusalFor and SteamJoinLobby use the
    // platform without checking it.
    if (!SteamManager::Initialized()) {
        FailConnect("Error_SteamOffline");
        co_return;
    }
    const char* refusal = nullptr;
    if (!_lobbyDataArrived)
        LogWarning("SteamLobby: lobby {} metadata timed out after {}s", lobby, _lobbyDataTimeout);
    else if (!_lobbyDataSucceeded)
        LogWarning("SteamLobby: no metadata for lobby {}", lobby);
    else
        refusal = RefusalFor(lobby);
    if (refusal)
        FailConnect(refusal);
    else
        SteamJoinLobby(lobby); // without data, Steam's own answer decides
}

void SteamLobby::OnLobbyDataUpdate(uint64_t lobby, uint64_t member, bool success) {
    // Steam reports changes to a member's own data through the same callback; only if both ids are
    // equal is it about the lobby. Outside of AskForData the awaited id is 0, so late answers are
    // dropped too.
    if (member != lobby || lobby != _awaitingDataFor) return;
    _lobbyDataArrived = true;
    _lobbyDataSucceeded = success;
}

// Null also covers what isn't known: a lobby without a heartbeat has age -1 and passes, as does
// one that reports no seat limit. With 4 seats, 3 members leave room and 4 don't.
const char* SteamLobby::RefusalFor(uint64_t lobby) const {
    PlayersPlatform& steam = *SteamManager::Platform();
    if (steam.LobbyData(lobby, "version") != ApplicationVersion()) return "Error_VersionMismatch";
    if (steam.LobbyData(lobby, "closed") == "1") return "Error_GameClosed";
    if (steam.LobbyData(lobby, "ending") == "1") return "Error_StoryOver";
    if (int64_t age = HeartbeatAge(lobby); age > HeartbeatStaleSeconds) {
        LogWarning("[SteamLobby] lobby {}'s host last answered {}s ago, not joining", lobby, age);
        return "Error_JoinFailed";
    }
    int seats = steam.LobbySeats(lobby);
    return seats < 1 || int(steam.LobbyMembers(lobby).size()) < seats ? nullptr : "Error_LobbyFull";
}

// Entering

void SteamLobby::SteamJoinLobby(uint64_t lobby) {
    // A mark from an earlier attempt at this lobby would outlive the new one, and make
    // OnLobbyEntered undo a later answer.
    if (_abandonedJoin == lobby) _abandonedJoin = 0;
    _joiningLobby = lobby;
    AwaitSteamReply(AwaitedReply::LobbyEntered);
    SteamManager::Platform()->JoinLobby(lobby);
}

static const char* EnterResponseMessageKey(LobbyEntry response) {
    switch (response) {
    case LobbyEntry::DoesntExist: return "Error_LobbyGone";
    case LobbyEntry::NotAllowed: return "Error_InviteOnly";
    case LobbyEntry::Full: return "Error_LobbyFull";
    default: return "Error_JoinFailed";
    }
}

void SteamLobby::OnLobbyEntered(uint64_t lobby, LobbyEntry response) {
    PlayersPlatform& steam = *SteamManager::Platform();
    // An answer for another lobby stops at the first condition, so it can't use up the reply that
    // is still awaited.
    if (lobby != _joiningLobby || !TakeSteamReply(AwaitedReply::LobbyEntered)) {
        if (lobby != _abandonedJoin) return; // a host enters its own lobby too
        _abandonedJoin = 0;
        if (response == LobbyEntry::Success) steam.LeaveLobby(lobby);
        return LogWarning("SteamLobby: lobby join answered after giving up, ignored");
    }
    if (response != LobbyEntry::Success) {
        LogWarning("SteamLobby: failed to join lobby, response: {}", int(response));
        return FailConnect(EnterResponseMessageKey(response));
    }
    currentLobbyID = lobby;
    _currentLobbyPublic = false;
    LogInfo("Joined steam lobby: {}", lobby);
    PublishLobbyPresence();

    const char* refusal = nullptr;
    // Checked again because the lobby may have been entered without its data, when the request for
    // it failed or timed out.
    std::string version = steam.LobbyData(lobby, "version");
    if (version != ApplicationVersion()) {
        LogWarning("SteamLobby: lobby is on version '{}', we're on '{}'.", version, ApplicationVersion());
        refusal = "Error_VersionMismatch";
    } else if (!HostIsInLobby(steam.LobbyData(lobby, "HostAddress"))) {
        refusal = "Error_JoinFailed";
    }
    if (!refusal) {
        StartRoutine(StartAfterWarmup([this] { StartClient(); }));
        return;
    }
    LeaveCurrentLobby();
    FailConnect(refusal);
}

// An address that isn't a number becomes 0 and is refused, and so is an id that no member has.
// What lies between is only gathered for the log.
bool SteamLobby::HostIsInLobby(const std::string& hostAddress) const {
    PlayersPlatform& steam = *SteamManager::Platform();
    uint64_t host = Parse<uint64_t>(hostAddress).value_or(0);
    if (host == 0) {
        LogWarning("[SteamLobby] lobby {} has no host address ('{}')", currentLobbyID, hostAddress);
        return false;
    }
    std::string members;
    for (uint64_t member : steam.LobbyMembers(currentLobbyID))
        members += fmt::format("{} {}", member, member == steam.User() ? "(me) " : "");
    std::optional<GamePlayed> game = steam.GamePlayedBy(host);
    LogInfo("[SteamLobby] joining lobby {}: host {} (owner {}, {}, playing {}); {} members: {}",
            currentLobbyID, host, steam.LobbyOwner(currentLobbyID),
            IsMember(host) ? "a member" : "NOT a member",
            game ? fmt::format("app {}, lobby {}", game->app, game->lobby) : "nothing Steam can see",
            steam.LobbyMembers(currentLobbyID).size(), members);
    return IsMember(host);
}

void SteamLobby::StartClient() {
    MyNetworkManager::Instance()->JoinSteamHost(
        SteamManager::Platform()->LobbyData(currentLobbyID, "HostAddress"));
}
