// The game's sessions: how one is hosted, joined and left. The steps stand in files of their own:
//   MyNetworkManager.cpp          transports, hosting, the server's world once its scene has loaded
//   MyNetworkManager_Join.cpp     the server's side of a join: admit, give a player, send the world
//   MyNetworkManager_Load.cpp     the client's side: the loading screen until the player can play
//   MyNetworkManager_Leave.cpp    reasons, kicks, the closed session, back to the menu, quitting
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

    // By the names "kcp" (UDP) and "steam". Other names change nothing.
    void SetTransport(std::string_view name);
    Transport* kcpTransport = nullptr;
    Transport* steamTransport = nullptr;    // none on a machine without Steam
    Transport* latencySimulation = nullptr; // slows kcp, to try out bad lines
    bool simulateLatency = false;
    // Steam vouches for its users: the address of a connection is the player's id.
    bool ProvesIdentity() const { return steamTransport && transport == steamTransport; }

    // A host without a screen has a client side, but nobody who plays: all four places are free.
    bool hostPlays = true;

    // Three ways to host: alone, for the local network, or for the members of a lobby. `Host` opens a lobby as
    // the player's settings say, or hosts for the local network where Steam does not run.
    void Host();
    void StartOfflineHost();
    void StartLanHost();
    bool StartSteamHost(); // false: nobody could join, and there is no session
    void Join(const std::string& address);
    void JoinSteamHost(const std::string& steamId);
    static bool IsOfflineSession(); // hosted, and nobody can join

    // Leaving. Reasons are keys of texts; the client that is left shows the last one it was told.
    static void SetDisconnectReason(std::string messageKey);
    void DisconnectWithReason(Connection& client, std::string messageKey);
    static bool ClosedToNewPlayers();
    static void SetClosedToNewPlayers(bool closed);
    static bool WasKicked(const Connection& client);
    static bool HasTooManyWaiting(const Connection& client); // at its address, accepted but not playing
    static bool IsStoryOverFor(const Connection& client);    // a friend who lost the line still sees the end
    static bool IsDead(const Connection& line);              // silent for longer than any player's program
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
    float _disconnectReasonDelay = 1; // real seconds between a reason and the end of the connection
    float _worldSyncTimeout = 120;

    std::vector<std::pair<std::string, int>> _sceneLoadCounts;
    RoutineHandle _loadRoutine;
    bool _returningToMenu = false, _quitting = false;
    double _exitPressed = 0; // when the player chose to go back to the menu
};
