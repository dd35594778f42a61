// The game's sessions: how one is hosted, joined and left. The steps are in separate files:
//   MyNetworkManager.cpp        transports, hosting, the server's world once its scene has loaded
//   MyNetworkManager_Join.cpp   the server's side of a join: admit the client, create its player, send the world
//   MyNetworkManager_Load.cpp   the client's side: the loading screen until the player can play
//   MyNetworkManager_Leave.cpp  reasons, kicks, the closed session, back to the menu, quitting
#pragma once

#include "engine/net/NetworkManager.h"
#include "engine/objects/Routine.h"
#include "game/session/SessionMessages.h"

#include <string>
#include <string_view>

class PlayerController;

class MyNetworkManager : public NetworkManager {
    COMPONENT(MyNetworkManager, NetworkManager);

public:
    static MyNetworkManager* Instance();

    // Either "kcp" (UDP) or "steam". Other names are ignored.
    void SetTransport(std::string_view name);
    Transport* kcpTransport = nullptr;
    Transport* steamTransport = nullptr;    // null on a machine without Steam
    Transport* latencySimulation = nullptr; // slows kcp down, to try out bad connections
    bool simulateLatency = false;
    // Steam vouches for its users: a connection's address is the player's id.
    bool ProvesIdentity() const { return steamTransport && transport == steamTransport; }

    // Three ways to host: alone, on the local network, or for the members of a lobby. `Host` opens a lobby according
    // to the player's settings, or hosts on the local network if Steam isn't running.
    void Host();
    void StartOfflineHost();
    void StartLanHost();
    bool StartSteamHost(); // false: nobody could join, so there is no session
    void Join(const std::string& address);
    void JoinSteamHost(const std::string& steamId);
    static bool IsOfflineSession(); // is hosting, but nobody can join

    // Leaving. Reasons are keys of texts; a disconnected client shows the last one it received.
    static void SetDisconnectReason(std::string messageKey);
    void DisconnectWithReason(Connection& client, std::string messageKey);
    static bool ClosedToNewPlayers();
    static void SetClosedToNewPlayers(bool closed);
    static bool WasKicked(const Connection& client);
    static bool HasTooManyWaiting(const Connection& client); // at its address, accepted but not playing
    static bool IsStoryOverFor(const Connection& client);    // disconnected friends can still see the end
    static bool IsDead(const Connection& line);              // silent for longer than any running game
    void ServerKick(PlayerController* player);
    void ReturnToMenu();
    void QuitGame(float fadeSeconds);
    const char* SessionEndReason() const;

protected:
    void Awake() override;
    void Start() override;
    void OnDestroying() override;

    void OnStartServer() override;
    void OnStopServer() override;
    void OnServerSceneLoaded() override;
    void OnServerConnect(Connection& client) override;
    void OnServerReady(Connection& client) override;
    void OnServerDisconnect(Connection& client) override;
    void OnStartClient() override;
    void OnStopClient() override;
    void OnClientDisconnect() override;
    void OnServerGone() override;
    bool MayPlayIn(const std::string& scene) const override;

private:
    void LogSceneLoad(const std::string& name, bool additive);

    // Join
    Routine SendWorldSeedWhenKnown(Ref<Connection> client);
    Routine EndUnlessItPlays(Ref<Connection> client);
    Routine SyncThenSpawn(Ref<Connection> client);

    // Load
    void ShowLoading();
    Routine ConnectLoadRoutine();
    void WarnOfStall(bool sceneReplaced) const;

    // Leave
    Routine QuitUnlessSomebodyIsBack();
    bool AgreesToQuit();
    Routine LeaveForMenu();
    Routine Quit(float seconds);

    bool hostOnStart = false;
    float _disconnectReasonDelay = 1; // real seconds between sending a reason and closing the connection
    float _worldSyncTimeout = 120;

    std::vector<std::pair<std::string, int>> _sceneLoadCounts;
    RoutineHandle _loadRoutine;
    bool _returningToMenu = false, _quitting = false;
    double _exitPressed = 0; // when the player chose to return to the menu
};
