// Sessions as Steam's players know them: a lobby that friends see, are invited to, and enter. Its data says who the
// host is; the network manager then connects over Steam, with the host's id as the address. The steps are in separate
// files:
//   SteamLobby.cpp       one instance per program, invitations, leaving, what players are told about failures
//   SteamLobby_Host.cpp  hosting, with or without Steam
//   SteamLobby_Join.cpp  joining: look at the lobby's data, enter, find the host in it
//   SteamLobby_Room.cpp  what the host keeps publishing about the lobby, and who can still join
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

    static SteamLobby* Instance(); // exists for as long as the program

    // These end in a session or in ConnectFailed. They do nothing while another attempt is under way.
    void HostLobby(LobbyVisibility visibility);
    void HostOffline(); // alone, even without Steam
    void JoinLobby(uint64_t lobby);

    void LeaveCurrentLobby();
    void OpenInviteDialog();

    // Read-only for others.
    bool isConnecting = false;
    uint64_t currentLobbyID = 0; // 0: not in one
    bool IsMember(uint64_t user) const;

    // The key of the text that says why hosting or joining failed.
    static Event<const std::string&>& ConnectFailed();
    static void NotifyConnectFailed(const std::string& messageKey);

    // Contents of a lobby's data and its members' presence.
    static constexpr const char* PresenceLobbyKey = "lobby"; // its value: the lobby's id
    static constexpr int64_t HeartbeatStaleSeconds = 90;     // if it is older, the host is gone
    static int64_t HeartbeatAge(uint64_t lobby);             // seconds; -1: it has none

    // For the host.
    void UpdateLobbyMemberLimit();              // call when the people who can still join have changed
    void SetLobbyType(const std::string& type); // "invite", "friends" or "public"

protected:
    void Awake() override;
    void Start() override;
    void Update() override;

private:
    enum class AwaitedReply { None, LobbyCreated, LobbyEntered };
    void AwaitSteamReply(AwaitedReply reply);
    Routine ReplyTimeout(AwaitedReply reply);
    bool TakeSteamReply(AwaitedReply reply); // false: nobody is waiting for it any more
    void FailConnect(const std::string& messageKey);
    Routine StartAfterWarmup(std::function<void()> start);

    // Invitations
    void OnGameLobbyJoinRequested(uint64_t lobby);
    Routine LeaveGameFor(uint64_t lobby);
    Routine JoinNextFrame(uint64_t lobby);

    // Host
    void OnLobbyCreated(PlatformResult result, uint64_t lobby);
    void StartHost();

    // Join
    Routine AskForData(uint64_t lobby); // returns when it has arrived, or has taken too long
    Routine JoinWhenDataIsKnown(uint64_t lobby);
    const char* RefusalFor(uint64_t lobby) const; // according to the lobby's data; null if it can be entered
    void SteamJoinLobby(uint64_t lobby);
    void OnLobbyDataUpdate(uint64_t lobby, uint64_t member, bool success);
    void OnLobbyEntered(uint64_t lobby, LobbyEntry response);
    void StartClient();
    bool HostIsInLobby(const std::string& hostAddress) const;

    // Room
    Routine KeepRoomCurrent(uint64_t lobby);
    Routine PublishPublicDetails(uint64_t lobby);
    int TakenSeats();
    int CountPlayers() const;
    bool AwaitsFriend() const;
    void PublishLobbyPresence();
    void ClearLobbyPresence();

    // Seconds.
    float _lobbyDataTimeout = 3, _steamReplyTimeout = 30;
    float _loadWarmup = 0.6f; // lets the loading screen appear before everything else freezes
    float _publicDetailsInterval = 5, _roomCheckInterval = 2;
    float _connectingGrace = 60; // how long a member can hold a seat without connecting

    AwaitedReply _awaitedReply = AwaitedReply::None;
    RoutineHandle _replyTimeout;
    LobbyType _creatingLobbyType = LobbyType::Private;
    uint64_t _joiningLobby = 0;
    uint64_t _abandonedJoin = 0;      // its answer will come too late, and be undone
    uint64_t _pendingInviteLobby = 0; // to join once back in the menu
    uint64_t _awaitingDataFor = 0;
    bool _lobbyDataArrived = false, _lobbyDataSucceeded = false;

    bool _currentLobbyPublic = false;
    std::map<uint64_t, double> _unconnectedSince; // by member
    struct Told {                                 // most recently; -1: nothing yet
        int memberLimit = -1, playerCount = -1, joinable = -1, closed = -1, ending = -1;
    } _told;
};
