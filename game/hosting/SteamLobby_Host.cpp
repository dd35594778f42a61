/*
 * Starts a session as its host, alone or in a new Steam lobby. For a lobby, control goes from the
 * request to Steam's answer in OnLobbyCreated, which fills in the lobby's data, and after a warmup
 * to StartHost. isConnecting keeps a second attempt out, and a failure on the way ends in
 * FailConnect.
 */
#include "engine/base/Log.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/hosting/SteamLobby.h"
#include "game/notices/LoadingScreen.h"
#include "game/services/SteamManager.h"
#include "game/session/Version.h"

void SteamLobby::HostOffline() {
    if (isConnecting) return;
    isConnecting = true;
    LoadingScreen::Current().Show("Loading_World");
    StartRoutine(StartAfterWarmup([] { MyNetworkManager::Instance()->StartOfflineHost(); }));
}

void SteamLobby::HostLobby(LobbyVisibility visibility) {
    if (isConnecting) return;
    PlayersPlatform* steam = SteamManager::Platform();
    if (!steam) return FailConnect("Error_SteamOffline");
    LoadingScreen::Current().Show("Loading_Connecting");
    LogInfo("Hosting lobby...");
    isConnecting = true;
    _creatingLobbyType = visibility == LobbyVisibility::InviteOnly ? LobbyType::Private
                         : visibility == LobbyVisibility::Public   ? LobbyType::Public
                                                                   : LobbyType::FriendsOnly;
    AwaitSteamReply(AwaitedReply::LobbyCreated);
    const MyNetworkManager& manager = *MyNetworkManager::Instance();
    // Steam counts lobby members, not players, so a host that doesn't play needs one place more: 4
    // connections make 5 places.
    steam->CreateLobby(_creatingLobbyType, manager.maxConnections + !manager.hostPlays);
}

void SteamLobby::OnLobbyCreated(PlatformResult result, uint64_t lobby) {
    PlayersPlatform& steam = *SteamManager::Platform();
    if (!TakeSteamReply(AwaitedReply::LobbyCreated)) {
        // Nobody waits for this lobby any more, but Steam has already made us a member of it.
        if (result == PlatformResult::Ok) steam.LeaveLobby(lobby);
        return LogWarning("SteamLobby: lobby creation answered after giving up ({}), ignored", int(result));
    }
    if (result != PlatformResult::Ok) {
        LogWarning("SteamLobby: lobby creation failed, error: {}", int(result));
        return FailConnect(result == PlatformResult::NoConnection ? "Error_SteamOffline"
                                                                  : "Error_HostFailed");
    }
    LogInfo("[SteamLobby] hosting lobby {}", lobby);
    currentLobbyID = lobby;
    _currentLobbyPublic = _creatingLobbyType == LobbyType::Public;
    steam.SetLobbyType(lobby, _creatingLobbyType);
    // Guests connect to this id, and HostIsInLobby checks that it belongs to a member.
    steam.SetLobbyData(lobby, "HostAddress", std::to_string(steam.User()));
    steam.SetLobbyData(lobby, "version", ApplicationVersion());
    // Must be set before PublishLobbyPresence, which reads it back to decide whether friends may
    // see the lobby's id.
    steam.SetLobbyData(lobby, "type",
                       _currentLobbyPublic                            ? "public"
                       : _creatingLobbyType == LobbyType::FriendsOnly ? "friends"
                                                                      : "invite");
    if (_currentLobbyPublic) {
        steam.SetLobbyJoinable(lobby, false); // strangers wait until the world is ready
        StartRoutine(PublishPublicDetails(lobby));
    }
    StartRoutine(KeepRoomCurrent(lobby));
    PublishLobbyPresence();
    StartRoutine(StartAfterWarmup([this] { StartHost(); }));
}

void SteamLobby::StartHost() {
    // The lobby already exists by now, so a failed start has to leave it as well as report the
    // error.
    if (MyNetworkManager::Instance()->StartSteamHost()) return;
    LeaveCurrentLobby();
    FailConnect("Error_HostFailed");
}
