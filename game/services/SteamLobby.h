// Sessions as Steam's players know them: a lobby that friends see, are invited to, and enter. Its data tells how
// to reach the host; then the network manager plays over Steam, with the host's id for an address. The steps
// stand in files of their own:
//   SteamLobby.cpp        one for each program, invitations, leaving, what is told when something fails
//   SteamLobby_Host.cpp   hosting, with or without Steam
//   SteamLobby_Join.cpp   joining: look at the lobby's data, enter, find the host in it
//   SteamLobby_Room.cpp   what the host keeps telling about the lobby, and who may still come
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Event.h"
#include "engine/objects/Routine.h"
#include "engine/services/PlayersPlatform.h"

#include <map>

class SteamLobby : public Component {
    COMPONENT(SteamLobby, Component);

public:
    enum class LobbyVisibility { Friends, InviteOnly, Public };

    static SteamLobby* Instance(); // there from the program's start to its end

    // These end in a session, or in ConnectFailed. They do nothing while another attempt is under way.
    void HostLobby(LobbyVisibility visibility);
    void HostOffline(); // alone, also without Steam
    void JoinLobby(uint64_t lobby);

    void LeaveCurrentLobby();
    void OpenInviteDialog();

    // For others to read.
    bool isConnecting = false;
    uint64_t currentLobbyID = 0; // 0: in none

    // The key of the text that says why a host or join failed.
    static Event<const std::string&>& ConnectFailed();
    static void NotifyConnectFailed(const std::string& messageKey);

    // What a lobby's data and its members' presence tell. See SteamLobby_Room.cpp.
    static constexpr const char* PresenceLobbyKey = "lobby"; // its value: the lobby's id
    static constexpr int64_t HeartbeatStaleSeconds = 90;     // older: the host is gone
    static int64_t HeartbeatAge(uint64_t lobby);             // seconds; -1: it has none

    // For the host: who may still come has changed.
    void UpdateLobbyMemberLimit();
    void SetLobbyType(const std::string& type); // "invite", "friends" or "public"

protected:
    void Awake() override;

private:
    void FailConnect(const std::string& messageKey);
};
